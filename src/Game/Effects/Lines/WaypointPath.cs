using Engine;

namespace VoskEngine;

/// <summary>A path through the scene that is defined by a few points.</summary>
public sealed class WaypointPath : Component
{
    /// <summary>The number of line segments between two neighboring points of the path.</summary>
    const int SegmentsPerSection = 10;

    /// <summary>The points in the object's local space.</summary>
    public Vector3[] points = [];

    /// <summary>Returns the smooth curve through the points as line segments in world space.</summary>
    public Vector3[] GetCurve()
    {
        Vector3[] worldPoints = Array.ConvertAll(points, transform.TransformPoint);
        if (worldPoints.Length < 3)
            return worldPoints;
        var curve = new Vector3[(worldPoints.Length - 1) * SegmentsPerSection + 1];
        for (int i = 0; i < curve.Length; i++)
            curve[i] = GetPoint(
                worldPoints,
                Math.Min(i / SegmentsPerSection, worldPoints.Length - 2),
                i == curve.Length - 1 ? 1f : i % SegmentsPerSection / (float)SegmentsPerSection
            );
        return curve;
    }

    /// <summary>
    /// Returns a point of the curve between a control point and the next one. At both ends, the missing neighbor is extrapolated.
    /// </summary>
    static Vector3 GetPoint(Vector3[] p, int i, float t)
    {
        Vector3 from = p[i],
            to = p[i + 1];
        Vector3 previous = i > 0 ? p[i - 1] : from * 2f - to;
        Vector3 next = i + 2 < p.Length ? p[i + 2] : to * 2f - from;
        Vector3 quadratic = previous * 2f - from * 5f + to * 4f - next;
        Vector3 cubic = from * 3f - previous - to * 3f + next;
        return from + (to - previous + (quadratic + cubic * t) * t) * (t * 0.5f);
    }
}
