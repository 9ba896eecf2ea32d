using Engine;

namespace Modules.TileMesh;

/// <summary>A path through a list of points.</summary>
sealed class Polyline
{
    readonly Vector3[] points;

    /// <summary>The distance along the path from the start to each point.</summary>
    readonly float[] distances;

    /// <param name="points">The points of the path. There must be at least one.</param>
    public Polyline(params Vector3[] points)
    {
        this.points = points;
        distances = new float[points.Length];
        for (int i = 1; i < points.Length; i++)
            distances[i] = distances[i - 1] + Vector3.Distance(points[i - 1], points[i]);
    }

    public float Length => distances[^1];
    public Vector3 Start => points[0];
    public Vector3 End => points[^1];

    /// <summary>Returns the number of points within a distance from the start, without the start itself.</summary>
    public int CountPoints(float distance)
    {
        int lastIndex = 0;
        while (lastIndex < points.Length - 1 && distances[lastIndex + 1] <= distance)
            lastIndex++;
        return lastIndex;
    }

    public Vector3 GetPosition(float distance)
    {
        int lastIndex = CountPoints(distance);
        if (lastIndex == points.Length - 1)
            return End;
        float fraction = (distance - distances[lastIndex]) / (distances[lastIndex + 1] - distances[lastIndex]);
        return points[lastIndex] + (points[lastIndex + 1] - points[lastIndex]) * Math.Max(fraction, 0f);
    }

    /// <summary>Returns the height of an arc at a position on the path, given as a fraction of its length.</summary>
    /// <param name="peak">The position at which the arc is highest, as a fraction of the path's length.</param>
    public static float GetArcHeight(float height, float fraction, float peak = 0.5f)
    {
        float distanceFromPeak = fraction < peak ? (peak - fraction) / peak : (fraction - peak) / (1f - peak);
        return height * (1f - distanceFromPeak * distanceFromPeak);
    }
}
