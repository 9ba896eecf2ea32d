using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A rectangle on the ground, seen from above, that may be turned.</summary>
/// <param name="p">Its middle: x and z in the world.</param>
/// <param name="s">Its whole length along each of its own axes.</param>
/// <param name="r">In radians, from x towards z.</param>
public struct OBB(Vector2 p, Vector2 s, float r)
{
    public Vector2 pivot = p;
    public Vector2 size = s;
    public float rotation = r;

    readonly (Vector2 First, Vector2 Second) Axes
    {
        get
        {
            var (sin, cos) = MathF.SinCos(rotation);
            return (new(cos, sin), new(-sin, cos));
        }
    }

    public static OBB FromAABB(Bounds aabb) => new(new(aabb.center.x, aabb.center.z), new(aabb.size.x, aabb.size.z), 0f);

    /// <summary>Whether both share an area. Those that only touch do not.</summary>
    public readonly bool Overlaps(in OBB other)
    {
        var (a1, b1) = Axes;
        var (a2, b2) = other.Axes;
        Vector2 h1 = size * 0.5f;
        Vector2 h2 = other.size * 0.5f;
        Vector2 apart = pivot - other.pivot;
        return !(IsBetween(a1) || IsBetween(b1) || IsBetween(a2) || IsBetween(b2));

        bool IsBetween(Vector2 axis) =>
            h1.x * MathF.Abs(Vector2.Dot(a1, axis))
                + h1.y * MathF.Abs(Vector2.Dot(b1, axis))
                + h2.x * MathF.Abs(Vector2.Dot(a2, axis))
                + h2.y * MathF.Abs(Vector2.Dot(b2, axis))
            <= MathF.Abs(Vector2.Dot(apart, axis));
    }
}
