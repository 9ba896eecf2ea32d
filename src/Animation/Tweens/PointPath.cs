namespace Engine.Tweens;

/// <summary>
/// A path through points that can be traversed at a constant speed. It consists of straight lines or of smooth curves.
/// </summary>
public sealed class PointPath
{
    /// <summary>The number of straight segments with which the length of a curve between two points is measured.</summary>
    const int Resolution = 10;

    readonly Vector3[] points;
    readonly int pieces;

    /// <summary>The length of the path up to the end of each segment.</summary>
    readonly float[] lengths;

    /// <param name="points">The points of the path. There must be at least one.</param>
    public PointPath(Vector3[] points, PathKind kind)
    {
        this.points = points;
        pieces = kind == PathKind.CatmullRom && points.Length > 2 ? Resolution : 1;
        lengths = new float[(points.Length - 1) * pieces];
        Vector3 last = points[0];
        for (int i = 0; i < lengths.Length; i++)
        {
            Vector3 next = At(i, 1f);
            length += (next - last).magnitude;
            lengths[i] = length;
            last = next;
        }
    }

    public float length { get; }

    /// <summary>
    /// Returns the position at a fraction of the length. Below 0 and above 1, the path continues in a straight line.
    /// </summary>
    /// <param name="passed">The number of points before the position, not counting the first one.</param>
    public Vector3 At(float share, out int passed)
    {
        passed = 0;
        if (length == 0f)
            return points[^1];
        float wanted = share * length;
        int piece = Array.BinarySearch(lengths, Math.Clamp(wanted, 0f, length));
        // If there is no exact match, the binary search returns the complement of the next index. Among equal lengths, use the
        // first, because the following segments have no length.
        piece = Math.Min(piece < 0 ? ~piece : piece, lengths.Length - 1);
        while (piece > 0 && lengths[piece - 1] == lengths[piece])
            piece--;
        // The first points may be identical.
        while (lengths[piece] == 0f)
            piece++;
        float start = piece == 0 ? 0f : lengths[piece - 1];
        float along = (wanted - start) / (lengths[piece] - start);
        passed = (along >= 1f ? piece + 1 : piece) / pieces;
        if (along is >= 0f and <= 1f)
            return At(piece, along);
        Vector3 end = At(piece, along < 0f ? 0f : 1f);
        Vector3 way = At(piece, 1f) - At(piece, 0f);
        return end + way * (along < 0f ? along : along - 1f);
    }

    Vector3 At(int piece, float along)
    {
        int i = piece / pieces;
        float t = (piece % pieces + along) / pieces;
        Vector3 from = points[i],
            to = points[i + 1];
        if (t is 0f or 1f || pieces == 1)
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
