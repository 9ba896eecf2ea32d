using Engine.Picking;

namespace Engine;

/// <summary>A box that is aligned with the axes of its object.</summary>
[ScriptApi]
public sealed class BoxCollider : Collider
{
    [Stored]
    public Vector3 center
    {
        get;
        set => Set(ref field, value);
    }

    [Stored]
    public Vector3 size
    {
        get;
        set => Set(ref field, value);
    } = Vector3.one;

    Vector3 HalfSize => Vector3.Max(size, -size) * 0.5f;

    protected internal override Bounds CalculateBounds() => new Bounds(center, HalfSize * 2f).Transform(transform.World);

    protected internal override bool Raycast(Ray ray, float maxDistance, out float distance)
    {
        // The distance is the same in local space if the direction is not normalized.
        Vector3 origin = WorldToLocal.MultiplyPoint3x4(ray.origin) - center;
        Vector3 direction = WorldToLocal.MultiplyVector(ray.direction);
        Vector3 half = HalfSize;
        distance = float.NegativeInfinity;
        float end = maxDistance;
        return ClipToSlab(origin.x, direction.x, half.x, ref distance, ref end)
            && ClipToSlab(origin.y, direction.y, half.y, ref distance, ref end)
            && ClipToSlab(origin.z, direction.z, half.z, ref distance, ref end)
            && distance >= 0f;
    }

    protected internal override bool Overlaps(in Capsule area)
    {
        // Test in a space with the rotation of the box and the scale of the world, in which the area stays round. A box that is
        // mirrored or skewed by its parents is replaced by its bounds.
        var inverseRotation = Quaternion.Inverse(transform.rotation);
        Vector3 worldCenter = transform.TransformPoint(center);
        Bounds bounds = new Bounds(default, HalfSize * 2f).Transform(Matrix4x4.Rotate(inverseRotation) * transform.World);
        return area.OverlapsBox(
            inverseRotation * (area.Start - worldCenter),
            inverseRotation * (area.End - worldCenter),
            bounds.extents
        );
    }

    /// <summary>Clips a ray to the space between two parallel sides of the box. Returns false if nothing remains.</summary>
    static bool ClipToSlab(float origin, float direction, float half, ref float start, ref float end)
    {
        if (direction == 0f)
            return MathF.Abs(origin) <= half && half > 0f;
        float first = (-half - origin) / direction;
        float second = (half - origin) / direction;
        start = MathF.Max(start, MathF.Min(first, second));
        end = MathF.Min(end, MathF.Max(first, second));
        return start <= end;
    }
}
