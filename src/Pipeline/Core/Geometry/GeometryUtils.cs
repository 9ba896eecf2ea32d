using Engine;

namespace NimbraRenderer;

public static class GeometryUtils
{
    /// <summary>
    /// Returns whether a box overlaps a convex volume, given by its inward-facing planes. If the corners of the volume are
    /// passed, boxes that are outside the volume but not completely behind any single plane are excluded, too.
    /// </summary>
    public static bool Overlap(in OrientedBBox obb, Plane[] planes, Vector3[] corners, int numPlanes, int numCorners)
    {
        for (int i = 0; i < numPlanes; i++)
        {
            Vector3 n = planes[i].normal;
            float projectedExtent =
                obb.extentX * MathF.Abs(Vector3.Dot(n, obb.right))
                + obb.extentY * MathF.Abs(Vector3.Dot(n, obb.up))
                + obb.extentZ * MathF.Abs(Vector3.Dot(n, obb.forward));
            if (planes[i].GetDistanceToPoint(obb.center) + projectedExtent < 0f)
                return false;
        }
        ReadOnlySpan<Vector3> points = corners.AsSpan(0, Math.Max(numCorners, 0));
        return numCorners == 0
            || !(
                IsSeparatingAxis(points, obb.center, obb.right, obb.extentX)
                || IsSeparatingAxis(points, obb.center, obb.up, obb.extentY)
                || IsSeparatingAxis(points, obb.center, obb.forward, obb.extentZ)
            );
    }

    /// <summary>Returns whether all points are beyond the same side of a box along one of its axes.</summary>
    static bool IsSeparatingAxis(ReadOnlySpan<Vector3> points, Vector3 center, Vector3 axis, float extent)
    {
        bool above = true;
        bool below = true;
        foreach (Vector3 point in points)
        {
            float distance = Vector3.Dot(axis, point - center);
            above &= distance > extent;
            below &= -distance > extent;
        }
        return above || below;
    }
}
