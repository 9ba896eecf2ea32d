namespace Engine.UI;

/// <summary>
/// The visible area of a canvas: a box and, below rotated masks, additional lines. A point (x, y) is on the visible side of a
/// line (a, b, c) if ax + by + c is not negative.
/// </summary>
readonly struct ClipArea(Box box, Vector3[]? lines = null) : IEquatable<ClipArea>
{
    public static readonly ClipArea Unlimited = new(Box.Infinite);

    public Box Box => box;
    public Vector3[]? Edges => lines;

    /// <summary>Returns the intersection with a rectangle, which a matrix transforms to the canvas.</summary>
    public ClipArea Intersect(in Rect rect, in Matrix4x4 matrix)
    {
        Box intersection = box.Intersect(Box.FromRect(rect).Transform(matrix));
        bool isAxisAligned = IsAxisAligned(matrix);
        return new(intersection, isAxisAligned ? lines : [.. lines ?? [], .. GetEdges(rect, matrix)]);
    }

    /// <summary>Returns whether a matrix keeps horizontal lines horizontal and vertical lines vertical.</summary>
    public static bool IsAxisAligned(in Matrix4x4 m) =>
        MathF.Abs(m.m01) + MathF.Abs(m.m10) <= 1e-5f * (MathF.Abs(m.m00) + MathF.Abs(m.m11));

    public bool Equals(ClipArea other) =>
        box.Equals(other.Box) && (ReferenceEquals(lines, other.Edges) || lines.AsSpan().SequenceEqual(other.Edges));

    public override bool Equals(object? obj) => obj is ClipArea other && Equals(other);

    public override int GetHashCode() => box.GetHashCode();

    static Vector3[] GetEdges(in Rect r, in Matrix4x4 matrix)
    {
        ReadOnlySpan<Vector2> corners = [new(r.xMin, r.yMin), new(r.xMax, r.yMin), new(r.xMax, r.yMax), new(r.xMin, r.yMax)];
        var edges = new Vector3[4];
        Vector2 center = TransformPoint(matrix, r.center);
        for (int i = 0; i < 4; i++)
        {
            Vector2 start = TransformPoint(matrix, corners[i]);
            Vector2 direction = TransformPoint(matrix, corners[(i + 1) % 4]) - start;
            var edge = new Vector3(-direction.y, direction.x, direction.y * start.x - direction.x * start.y);
            // The corners of a mirrored rectangle are in reverse order. Make sure that the center is on the visible side.
            edges[i] = edge.x * center.x + edge.y * center.y + edge.z < 0f ? -edge : edge;
        }
        return edges;
    }

    static Vector2 TransformPoint(in Matrix4x4 m, Vector2 p) =>
        new(m.m00 * p.x + m.m01 * p.y + m.m03, m.m10 * p.x + m.m11 * p.y + m.m13);
}
