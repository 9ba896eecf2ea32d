using Engine;

namespace VoskEngine;

/// <summary>A way through the scene that somebody has laid out by a few points.</summary>
public sealed class WaypointPath : Component
{
    /// <summary>The straight pieces between two points of a curve.</summary>
    const int Pieces = 10;

    /// <summary>In the object's own space.</summary>
    public Vector3[] points = [];

    /// <summary>The smooth curve through the points, in the world, in short straight pieces.</summary>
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

    /// <summary>Between a point and the next; at either end the curve is thought to go on as it came.</summary>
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
