namespace Engine.UI;

// Converts positions on the screen, in pixels from the lower left corner, to positions on the plane of the rectangle. The camera
// is the one that displays the element (see Canvas.worldCamera), or null for an overlay.
public sealed partial class RectTransform
{
    /// <summary>
    /// Converts a position on the screen to a position in the world. Returns false if the plane of the rectangle is not visible
    /// there.
    /// </summary>
    public bool ScreenPointToWorldPoint(Vector2 screenPoint, Camera? camera, out Vector3 worldPoint)
    {
        worldPoint = new(screenPoint.x, screenPoint.y, 0f);
        Ray ray = camera.Exists() ? camera.ScreenPointToRay(worldPoint) : new(worldPoint + Vector3.back * 100f, Vector3.forward);
        Vector3 normal = rotation * Vector3.forward;
        float slope = Vector3.Dot(ray.direction, normal);
        if (MathF.Abs(slope) < 1e-6f)
            return false;
        float distance = Vector3.Dot(position - ray.origin, normal) / slope;
        if (camera.Exists() && distance < 0f)
            return false;
        worldPoint = ray.origin + ray.direction * distance;
        return true;
    }

    /// <summary>
    /// Converts a position on the screen to the element's local space. Returns false if the plane of the rectangle is not visible
    /// there.
    /// </summary>
    public bool ScreenPointToLocalPoint(Vector2 screenPoint, Camera? camera, out Vector2 localPoint)
    {
        localPoint = default;
        if (!ScreenPointToWorldPoint(screenPoint, camera, out Vector3 worldPoint))
            return false;
        Vector3 local = InverseTransformPoint(worldPoint);
        localPoint = new(local.x, local.y);
        return true;
    }

    public bool ContainsScreenPoint(Vector2 screenPoint, Camera? camera) =>
        ScreenPointToLocalPoint(screenPoint, camera, out Vector2 point) && rect.Contains(point);
}
