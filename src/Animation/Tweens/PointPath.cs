namespace Engine.Tweens;

/// <summary>
/// A path through points that can be traversed at a constant speed. It consists of straight lines or of smooth curves.
/// </summary>
public sealed class PointPath
{
    /// <summary>The number of straight segments with which the length of a curve between two points is measured.</summary>
    const int CurveSegments = 10;

    readonly Vector3[] points;
    readonly int segmentsPerPoint;

    /// <summary>The length of the path up to the end of each segment.</summary>
    readonly float[] segmentEnds;

    /// <param name="points">The points of the path. There must be at least one.</param>
    public PointPath(Vector3[] points, PathKind kind)
    {
        this.points = points;
        segmentsPerPoint = kind == PathKind.CatmullRom && points.Length > 2 ? CurveSegments : 1;
        segmentEnds = new float[(points.Length - 1) * segmentsPerPoint];
        Vector3 previous = points[0];
        for (int i = 0; i < segmentEnds.Length; i++)
        {
            Vector3 next = GetPosition(i, 1f);
            length += (next - previous).magnitude;
            segmentEnds[i] = length;
            previous = next;
        }
    }

    public float length { get; }

    /// <summary>
    /// Returns the position at a fraction of the length. Below 0 and above 1, the path continues in a straight line.
    /// </summary>
    /// <param name="passedPoints">The number of points up to the position, not counting the first one.</param>
    public Vector3 GetPosition(float progress, out int passedPoints)
    {
        passedPoints = 0;
        if (length == 0f)
            return points[^1];
        float distance = progress * length;
        int segment = Array.BinarySearch(segmentEnds, Math.Clamp(distance, 0f, length));
        // If there is no exact match, the binary search returns the complement of the next index. Among equal lengths, use the
        // first, because the following segments have no length.
        segment = Math.Min(segment < 0 ? ~segment : segment, segmentEnds.Length - 1);
        while (segment > 0 && segmentEnds[segment - 1] == segmentEnds[segment])
            segment--;
        // The first points may be identical.
        while (segmentEnds[segment] == 0f)
            segment++;
        float start = segment == 0 ? 0f : segmentEnds[segment - 1];
        float fraction = (distance - start) / (segmentEnds[segment] - start);
        passedPoints = (fraction >= 1f ? segment + 1 : segment) / segmentsPerPoint;
        if (fraction is >= 0f and <= 1f)
            return GetPosition(segment, fraction);
        Vector3 end = GetPosition(segment, fraction < 0f ? 0f : 1f);
        Vector3 direction = GetPosition(segment, 1f) - GetPosition(segment, 0f);
        return end + direction * (fraction < 0f ? fraction : fraction - 1f);
    }

    Vector3 GetPosition(int segment, float fraction)
    {
        int i = segment / segmentsPerPoint;
        float t = (segment % segmentsPerPoint + fraction) / segmentsPerPoint;
        Vector3 from = points[i],
            to = points[i + 1];
        if (t is 0f or 1f || segmentsPerPoint == 1)
            return t == 1f ? to : from + (to - from) * t;
        // At both ends, the missing neighbor is extrapolated in a straight line.
        Vector3 before = i > 0 ? points[i - 1] : from * 2f - to;
        Vector3 after = i + 2 < points.Length ? points[i + 2] : to * 2f - from;
        Vector3 slope = to - before;
        Vector3 bend = before * 2f - from * 5f + to * 4f - after;
        Vector3 twist = from * 3f - before - to * 3f + after;
        return from + (slope + (bend + twist * t) * t) * (t * 0.5f);
    }
}
