using Engine;

namespace NimbraRenderer;

public static class GeometryUtils
{
    /// <summary>
    /// Whether a box touches a space inside planes. With the corners of that space it is exact enough for long thin boxes,
    /// which can lie outside without being behind any single plane.
    /// </summary>
    public static bool Overlap(in OrientedBBox obb, Plane[] planes, Vector3[] corners, int numPlanes, int numCorners)
    {
        for (int i = 0; i < numPlanes; i++)
        {
            Vector3 n = planes[i].normal;
            float reach =
                obb.extentX * MathF.Abs(Vector3.Dot(n, obb.right))
                + obb.extentY * MathF.Abs(Vector3.Dot(n, obb.up))
                + obb.extentZ * MathF.Abs(Vector3.Dot(n, obb.forward));
            if (planes[i].GetDistanceToPoint(obb.center) + reach < 0f)
                return false;
        }
        ReadOnlySpan<Vector3> points = corners.AsSpan(0, Math.Max(numCorners, 0));
        return numCorners == 0
            || !(
                IsBeside(points, obb.center, obb.right, obb.extentX)
                || IsBeside(points, obb.center, obb.up, obb.extentY)
                || IsBeside(points, obb.center, obb.forward, obb.extentZ)
            );
    }

    /// <summary>All points lie beyond the same one of two opposite sides of the box.</summary>
    static bool IsBeside(ReadOnlySpan<Vector3> points, Vector3 center, Vector3 axis, float extent)
    {
        bool above = true;
        bool below = true;
        foreach (Vector3 point in points)
        {
            float along = Vector3.Dot(axis, point - center);
            above &= along > extent;
            below &= -along > extent;
        }
        return above || below;
    }
}
