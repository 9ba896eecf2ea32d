using Engine;

namespace Modules.NavMesh.Surfaces;

/// <summary>Geometry in the x-z plane. Heights are ignored.</summary>
static class PlanarGeometry
{
    /// <summary>Returns the squared distance from a point to a segment.</summary>
    /// <param name="fraction">
    /// The position of the nearest point on the segment, from 0 at <paramref name="a"/> to 1 at <paramref name="b"/>.
    /// </param>
    public static float SquaredDistance(Vector3 point, Vector3 a, Vector3 b, out float fraction)
    {
        float deltaX = b.x - a.x,
            deltaZ = b.z - a.z,
            squaredLength = deltaX * deltaX + deltaZ * deltaZ;
        fraction = deltaX * (point.x - a.x) + deltaZ * (point.z - a.z);
        if (squaredLength > 0f)
            fraction /= squaredLength;
        fraction = Math.Clamp(fraction, 0f, 1f);
        float x = a.x + fraction * deltaX - point.x,
            z = a.z + fraction * deltaZ - point.z;
        return x * x + z * z;
    }

    /// <summary>Returns the point on the given segments that is nearest to a position.</summary>
    public static Vector3 GetNearestPoint(Vector3 point, ReadOnlySpan<(Vector3 A, Vector3 B)> segments)
    {
        float minDistance = float.MaxValue;
        Vector3 nearest = point;
        foreach (var (a, b) in segments)
        {
            float distance = SquaredDistance(point, a, b, out float fraction);
            if (distance < minDistance)
                (minDistance, nearest) = (distance, a + (b - a) * fraction);
        }
        return nearest;
    }

    public static bool Contains(ReadOnlySpan<Vector3> vertices, Vector3 point)
    {
        bool isInside = false;
        Vector3 a = vertices[^1];
        foreach (Vector3 b in vertices)
        {
            if (b.z > point.z != a.z > point.z && point.x < (a.x - b.x) * (point.z - b.z) / (a.z - b.z) + b.x)
                isInside = !isInside;
            a = b;
        }
        return isInside;
    }

    /// <summary>
    /// Returns on which side of the line from a to b a point is, seen from above: negative for left, positive for right, 0 on the
    /// line.
    /// </summary>
    public static float GetSide(Vector3 a, Vector3 b, Vector3 point) =>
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
