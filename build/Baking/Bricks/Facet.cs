using System.Numerics;

namespace Baking.Bricks;

/// <summary>A triangle whose vertices are clockwise when seen from outside.</summary>
readonly struct Facet(Vector3 a, Vector3 b, Vector3 c)
{
    public readonly Vector3 A = a,
        B = b,
        C = c;

    /// <summary>The normal. Its length is the area of the triangle.</summary>
    public readonly Vector3 Area = Vector3.Cross(b - a, c - a) / 2f;

    public Vector3 Middle => (A + B + C) / 3f;

    public float SquaredDistance(Vector3 place)
    {
        Vector3 ab = B - A,
            ac = C - A,
            bc = C - B,
            fromA = place - A,
            fromB = place - B,
            fromC = place - C;
        // If the position projects into the triangle, the distance to the plane counts, otherwise the distance to the nearest
        // edge.
        if (
            Vector3.Dot(Vector3.Cross(Area, ab), fromA) >= 0f
            && Vector3.Dot(Vector3.Cross(Area, bc), fromB) >= 0f
            && Vector3.Dot(Vector3.Cross(ac, Area), fromC) >= 0f
        )
        {
            float height = Vector3.Dot(Area, fromA);
            return height * height / Area.LengthSquared();
        }
        return MathF.Min(ToEdge(fromA, ab), MathF.Min(ToEdge(fromB, bc), ToEdge(fromA, ac)));
    }

    /// <summary>
    /// Returns the solid angle of the triangle as seen from a position. It is negative if the back of the triangle is visible.
    /// </summary>
    public float SolidAngle(Vector3 place)
    {
        Vector3 a = A - place,
            b = B - place,
            c = C - place;
        float lengthA = a.Length(),
            lengthB = b.Length(),
            lengthC = c.Length();
        float volume = Vector3.Dot(a, Vector3.Cross(b, c));
        float rest =
            lengthA * lengthB * lengthC + Vector3.Dot(a, b) * lengthC + Vector3.Dot(b, c) * lengthA + Vector3.Dot(c, a) * lengthB;
        return 2f * MathF.Atan2(volume, rest);
    }

    static float ToEdge(Vector3 from, Vector3 edge)
    {
        float along = Math.Clamp(Vector3.Dot(from, edge) / edge.LengthSquared(), 0f, 1f);
        return (from - edge * along).LengthSquared();
    }
}
