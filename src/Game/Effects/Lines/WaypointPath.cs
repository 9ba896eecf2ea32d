using Engine;

namespace VoskEngine;

/// <summary>A path through the scene that is defined by a few points.</summary>
public sealed class WaypointPath : Component
{
    /// <summary>The number of line segments between two points of the curve.</summary>
    const int Pieces = 10;

    /// <summary>The points in the object's local space.</summary>
    public Vector3[] points = [];

    /// <summary>Returns the smooth curve through the points as line segments in world space.</summary>
    public Vector3[] GetCurve()
    {
        Vector3[] placed = Array.ConvertAll(points, transform.TransformPoint);
        if (placed.Length < 3)
            return placed;
        var curve = new Vector3[(placed.Length - 1) * Pieces + 1];
        for (int i = 0; i < curve.Length; i++)
            curve[i] = At(
                placed,
                Math.Min(i / Pieces, placed.Length - 2),
                i == curve.Length - 1 ? 1f : i % Pieces / (float)Pieces
            );
        return curve;
    }

    /// <summary>
    /// Returns a point of the curve between a control point and the next one. At both ends, the missing neighbor is extrapolated.
    /// </summary>
    static Vector3 At(Vector3[] p, int i, float t)
    {
        Vector3 from = p[i],
            to = p[i + 1];
        Vector3 before = i > 0 ? p[i - 1] : from * 2f - to;
        Vector3 after = i + 2 < p.Length ? p[i + 2] : to * 2f - from;
        Vector3 bend = before * 2f - from * 5f + to * 4f - after;
        Vector3 twist = from * 3f - before - to * 3f + after;
        return from + (to - before + (bend + twist * t) * t) * (t * 0.5f);
    }
}
