using Engine.Picking;

namespace Engine;

/// <summary>A box along the axes of its object.</summary>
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
        // The distance is the same in the object's space as long as the direction is scaled along with everything else.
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
        // In a space that is turned like the box but as large as the world, where a round area stays round. What parents have
        // mirrored or stretched askew counts as the box around it.
        var turn = Quaternion.Inverse(transform.rotation);
        Vector3 middle = transform.TransformPoint(center);
        Bounds box = new Bounds(default, HalfSize * 2f).Transform(Matrix4x4.Rotate(turn) * transform.World);
        return area.ReachesBox(turn * (area.Start - middle), turn * (area.End - middle), box.extents);
    }

    /// <summary>Shortens the part of a ray that can be inside to what is between two sides; false when nothing is left.</summary>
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
