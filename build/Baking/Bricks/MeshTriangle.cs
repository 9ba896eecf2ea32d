using System.Numerics;

namespace Baking.Bricks;

/// <summary>A triangle whose vertices are clockwise when seen from outside.</summary>
readonly struct MeshTriangle(Vector3 a, Vector3 b, Vector3 c)
{
    public readonly Vector3 A = a,
        B = b,
        C = c;

    /// <summary>The normal. Its length is the area of the triangle.</summary>
    public readonly Vector3 AreaNormal = Vector3.Cross(b - a, c - a) / 2f;

    public Vector3 Center => (A + B + C) / 3f;

    public float GetSquaredDistance(Vector3 position)
    {
        Vector3 ab = B - A,
            ac = C - A,
            bc = C - B,
            fromA = position - A,
            fromB = position - B,
            fromC = position - C;
        // If the position projects into the triangle, the distance to the plane counts, otherwise the distance to the nearest
        // edge.
        if (
            Vector3.Dot(Vector3.Cross(AreaNormal, ab), fromA) >= 0f
            && Vector3.Dot(Vector3.Cross(AreaNormal, bc), fromB) >= 0f
            && Vector3.Dot(Vector3.Cross(ac, AreaNormal), fromC) >= 0f
        )
        {
            float height = Vector3.Dot(AreaNormal, fromA);
            return height * height / AreaNormal.LengthSquared();
        }
        return MathF.Min(
            GetSquaredEdgeDistance(fromA, ab),
            MathF.Min(GetSquaredEdgeDistance(fromB, bc), GetSquaredEdgeDistance(fromA, ac))
        );
    }

    /// <summary>
    /// Returns the solid angle of the triangle as seen from a position. It is negative if the front of the triangle is visible.
    /// </summary>
    public float GetSolidAngle(Vector3 position)
    {
        Vector3 a = A - position,
            b = B - position,
            c = C - position;
        float lengthA = a.Length(),
            lengthB = b.Length(),
            lengthC = c.Length();
        float volume = Vector3.Dot(a, Vector3.Cross(b, c));
        float denominator =
            lengthA * lengthB * lengthC + Vector3.Dot(a, b) * lengthC + Vector3.Dot(b, c) * lengthA + Vector3.Dot(c, a) * lengthB;
        return 2f * MathF.Atan2(volume, denominator);
    }

    static float GetSquaredEdgeDistance(Vector3 offset, Vector3 edge)
    {
        float fraction = Math.Clamp(Vector3.Dot(offset, edge) / edge.LengthSquared(), 0f, 1f);
        return (offset - edge * fraction).LengthSquared();
    }
}
