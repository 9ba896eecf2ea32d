using Engine;

namespace Modules.NavMesh.Surfaces;

/// <summary>Geometry in the x-z plane. Heights are ignored.</summary>
static class Flat
{
    /// <summary>Returns the squared distance from a point to a segment.</summary>
    /// <param name="share">
    /// The position of the nearest point on the segment, from 0 at <paramref name="a"/> to 1 at <paramref name="b"/>.
    /// </param>
    public static float SquareDistance(Vector3 point, Vector3 a, Vector3 b, out float share)
    {
        float wayX = b.x - a.x,
            wayZ = b.z - a.z,
            square = wayX * wayX + wayZ * wayZ;
        share = wayX * (point.x - a.x) + wayZ * (point.z - a.z);
        if (square > 0f)
            share /= square;
        share = Math.Clamp(share, 0f, 1f);
        float x = a.x + share * wayX - point.x,
            z = a.z + share * wayZ - point.z;
        return x * x + z * z;
    }

    /// <summary>Returns the nearest point on several segments.</summary>
    public static Vector3 Nearest(Vector3 point, ReadOnlySpan<(Vector3 A, Vector3 B)> segments)
    {
        float least = float.MaxValue;
        Vector3 nearest = point;
        foreach (var (a, b) in segments)
        {
            float distance = SquareDistance(point, a, b, out float share);
            if (distance < least)
                (least, nearest) = (distance, a + (b - a) * share);
        }
        return nearest;
    }

    public static bool Contains(ReadOnlySpan<Vector3> corners, Vector3 point)
    {
        bool inside = false;
        Vector3 a = corners[^1];
        foreach (Vector3 b in corners)
        {
            if (b.z > point.z != a.z > point.z && point.x < (a.x - b.x) * (point.z - b.z) / (a.z - b.z) + b.x)
                inside = !inside;
            a = b;
        }
        return inside;
    }

    /// <summary>
    /// Returns on which side of the line from a to b a point is: positive for left, negative for right, 0 on the line.
    /// </summary>
    public static float Side(Vector3 a, Vector3 b, Vector3 point) =>
        (point.x - a.x) * (b.z - a.z) - (b.x - a.x) * (point.z - a.z);

    /// <summary>
    /// Calculates the height of a triangle at a point. Returns false if the point is not above or below the triangle.
    /// </summary>
    public static bool TryGetHeight(ReadOnlySpan<Vector3> triangle, Vector3 point, out float height)
    {
        Vector3 c = triangle[2] - triangle[0],
            b = triangle[1] - triangle[0],
            p = point - triangle[0];
        float area = c.x * b.z - c.z * b.x,
            u = b.z * p.x - b.x * p.z,
            v = c.x * p.z - c.z * p.x;
        height = 0f;
        if (Math.Abs(area) < 1e-6f)
            return false;
        if (area < 0f)
            (area, u, v) = (-area, -u, -v);
        if (u < 0f || v < 0f || u + v > area)
            return false;
        height = triangle[0].y + (c.y * u + b.y * v) / area;
        return true;
    }
}
