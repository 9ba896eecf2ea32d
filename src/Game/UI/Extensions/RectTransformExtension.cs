using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>What scripts ask elements of the UI about their places.</summary>
public static class RectTransformExtension
{
    /// <summary>The rectangle that an upright element takes up in the world.</summary>
    public static Rect WorldRect(this RectTransform transform)
    {
        Vector2 size = Vector2.Scale(transform.sizeDelta, transform.lossyScale);
        Vector3 place = transform.position;
        return new(place.x - size.x * transform.pivot.x, place.y - size.y * transform.pivot.y, size.x, size.y);
    }
}
