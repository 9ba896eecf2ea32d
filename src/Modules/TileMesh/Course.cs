using Engine;

namespace Modules.TileMesh;

/// <summary>A way from point to point.</summary>
sealed class Course
{
    readonly Vector3[] points;

    /// <summary>How far it is to each point.</summary>
    readonly float[] distances;

    /// <param name="points">At least one.</param>
    public Course(params Vector3[] points)
    {
        this.points = points;
        distances = new float[points.Length];
        for (int i = 1; i < points.Length; i++)
            distances[i] = distances[i - 1] + Vector3.Distance(points[i - 1], points[i]);
    }

    public float Length => distances[^1];
    public Vector3 Start => points[0];
    public Vector3 End => points[^1];

    /// <summary>How many points lie within a distance, the start not counted.</summary>
    public int CountPoints(float distance)
    {
        int last = 0;
        while (last < points.Length - 1 && distances[last + 1] <= distance)
            last++;
        return last;
    }

    public Vector3 At(float distance)
    {
        int last = CountPoints(distance);
        if (last == points.Length - 1)
            return End;
        float share = (distance - distances[last]) / (distances[last + 1] - distances[last]);
        return points[last] + (points[last + 1] - points[last]) * Math.Max(share, 0f);
    }

    /// <summary>How high an arc is at some share of the way.</summary>
    /// <param name="top">The share at which it is highest.</param>
    public static float Arc(float height, float share, float top = 0.5f)
    {
        float fall = share < top ? (top - share) / top : (share - top) / (1f - top);
        return height * (1f - fall * fall);
    }
}
