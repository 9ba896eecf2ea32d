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
