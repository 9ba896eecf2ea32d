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

    protected internal override Bounds FindBounds() => new Bounds(center, HalfSize * 2f).Transform(transform.World);

    protected internal override bool Raycast(Ray ray, float maxDistance, out float distance)
    {
        // The distance is the same in local space if the direction is not normalized.
        Vector3 from = WorldToLocal.MultiplyPoint3x4(ray.origin) - center;
        Vector3 along = WorldToLocal.MultiplyVector(ray.direction);
        Vector3 half = HalfSize;
        distance = float.NegativeInfinity;
        float end = maxDistance;
        return Cross(from.x, along.x, half.x, ref distance, ref end)
            && Cross(from.y, along.y, half.y, ref distance, ref end)
            && Cross(from.z, along.z, half.z, ref distance, ref end)
            && distance >= 0f;
    }

    protected internal override bool Touches(in Capsule area)
    {
        // Test in a space with the rotation of the box and the scale of the world, in which the area stays round. A box that is
        // mirrored or skewed by its parents is replaced by its bounds.
        var turn = Quaternion.Inverse(transform.rotation);
        Vector3 middle = transform.TransformPoint(center);
        Bounds box = new Bounds(default, HalfSize * 2f).Transform(Matrix4x4.Rotate(turn) * transform.World);
        return area.ReachesBox(turn * (area.Start - middle), turn * (area.End - middle), box.extents);
    }

    /// <summary>Clips a ray to the space between two parallel sides of the box. Returns false if nothing remains.</summary>
    static bool Cross(float from, float along, float half, ref float start, ref float end)
    {
        if (along == 0f)
            return MathF.Abs(from) <= half && half > 0f;
        float first = (-half - from) / along;
        float second = (half - from) / along;
        start = MathF.Max(start, MathF.Min(first, second));
        end = MathF.Min(end, MathF.Max(first, second));
        return start <= end;
    }
}
