using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>
/// Lets an image or a text look as if it were seen in perspective when it is tilted: what lies deeper in the world is scaled about the
/// element's own point.
/// </summary>
public sealed class UIPerspective : MeshEffect
{
    /// <summary>An image bends in so many steps across and along.</summary>
    public int subdivision = 2;

    /// <summary>How much larger a unit of depth makes things.</summary>
    public float perspectiveScale = 0.001f;

    /// <summary>The element follows in every frame. Without it the mesh is only made when the element itself changes.</summary>
    public bool alwaysRefresh = true;

    public override void Update()
    {
        if (alwaysRefresh)
            graphic?.SetVerticesDirty();
    }

    public void CalcPerspectiveScale(ref Vector3 point) => Scale(ref point, Growth());

    public override void ModifyMesh(MeshBuilder vh)
    {
        Vector4 growth = Growth();
        if (graphic is Image image)
            MakeGrid(vh, image, growth);
        else if (graphic is Label)
            foreach (ref UIVertex vertex in vh.Vertices)
                Scale(ref vertex.position, growth);
    }

    /// <summary>How much larger things become along each axis of the element, and at its own point.</summary>
    Vector4 Growth()
    {
        // Without a camera the world is the window, in pixels: in a large one nothing is to look deeper than in a small one.
        float unit = canvas is { worldCamera: null, pixelsPerUnit: > 0f and var pixels } ? pixels : 1f;
        return transform.localToWorldMatrix.GetRow(2) * (perspectiveScale / unit);
    }

    static void Scale(ref Vector3 point, Vector4 growth) =>
        point *= growth.x * point.x + growth.y * point.y + growth.z * point.z + growth.w + 1f;

    void MakeGrid(MeshBuilder vh, Image image, Vector4 growth)
    {
        vh.Clear();
        Vector2 size = rectTransform.rect.size;
        // Beside the sprite there may be others in its texture.
        Rect picture =
            image.sprite is { } sprite && sprite.Exists() && sprite.texture.Exists() ? sprite.uvRect : new(0f, 0f, 1f, 1f);
        uint color = image.color.ToRgba32();
        for (int i = 0; i < subdivision; i++)
        for (int j = 0; j < subdivision; j++)
            vh.AddQuad([Corner(i, j), Corner(i, j + 1), Corner(i + 1, j + 1), Corner(i + 1, j)]);

        UIVertex Corner(int i, int j)
        {
            float x = (float)i / subdivision,
                y = (float)j / subdivision;
            var place = new Vector3((x - 0.5f) * size.x, (y - 0.5f) * size.y, 0f);
            Scale(ref place, growth);
            return new()
            {
                position = place,
                color = color,
                uv0 = new(picture.x + x * picture.width, picture.y + y * picture.height, 0f, 0f),
            };
        }
    }
}
