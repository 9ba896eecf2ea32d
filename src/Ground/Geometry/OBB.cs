using Engine;

namespace NimbraRenderer.RVT;

/// <summary>An oriented rectangle in the horizontal plane.</summary>
/// <param name="p">The center (x and z in world space).</param>
/// <param name="s">The side lengths along the rectangle's own axes.</param>
/// <param name="r">The rotation in radians, from x towards z.</param>
public struct OBB(Vector2 p, Vector2 s, float r)
{
    public Vector2 pivot = p;
    public Vector2 size = s;
    public float rotation = r;

    internal readonly (Vector2 First, Vector2 Second) Axes
    {
        get
        {
            var (sin, cos) = MathF.SinCos(rotation);
            return (new(cos, sin), new(-sin, cos));
        }
    }

    public static OBB FromAABB(Bounds aabb) => new(new(aabb.center.x, aabb.center.z), new(aabb.size.x, aabb.size.z), 0f);
}
