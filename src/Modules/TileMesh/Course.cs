using Engine;

namespace Modules.TileMesh;

/// <summary>A path through a list of points.</summary>
sealed class Course
{
    readonly Vector3[] points;

    /// <summary>The distance along the path from the start to each point.</summary>
    readonly float[] distances;

    /// <param name="points">The points of the path. There must be at least one.</param>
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

    /// <summary>Returns the number of points within a distance from the start, without the start itself.</summary>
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

    /// <summary>Returns the height of an arc at a position on the path, given as a fraction of its length.</summary>
    /// <param name="top">The position at which the arc is highest, as a fraction of the path's length.</param>
    public static float Arc(float height, float share, float top = 0.5f)
    {
        float fall = share < top ? (top - share) / top : (share - top) / (1f - top);
        return height * (1f - fall * fall);
    }
}
