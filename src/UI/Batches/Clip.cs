namespace Engine.UI;

/// <summary>
/// The visible area of a canvas: a box and, below rotated masks, additional lines. A point (x, y) is on the visible side of a
/// line (a, b, c) if ax + by + c is not negative.
/// </summary>
readonly struct Clip(Box box, Vector3[]? lines = null) : IEquatable<Clip>
{
    public static readonly Clip None = new(Box.Everything);

    public Box Box => box;
    public Vector3[]? Lines => lines;

    /// <summary>Returns the intersection with a rectangle, which a matrix transforms to the canvas.</summary>
    public Clip With(in Rect rect, in Matrix4x4 place)
    {
        Box cut = box.Within(Box.Of(rect).Transform(place));
        bool isUpright = IsUpright(place);
        return new(cut, isUpright ? lines : [.. lines ?? [], .. LinesOf(rect, place)]);
    }

    /// <summary>Returns whether a matrix keeps horizontal lines horizontal and vertical lines vertical.</summary>
    public static bool IsUpright(in Matrix4x4 m) =>
        MathF.Abs(m.m01) + MathF.Abs(m.m10) <= 1e-5f * (MathF.Abs(m.m00) + MathF.Abs(m.m11));

    public bool Equals(Clip other) =>
        box.Equals(other.Box) && (ReferenceEquals(lines, other.Lines) || lines.AsSpan().SequenceEqual(other.Lines));

    public override bool Equals(object? obj) => obj is Clip other && Equals(other);

    public override int GetHashCode() => box.GetHashCode();

    static Vector3[] LinesOf(in Rect r, in Matrix4x4 place)
    {
        ReadOnlySpan<Vector2> corners = [new(r.xMin, r.yMin), new(r.xMax, r.yMin), new(r.xMax, r.yMax), new(r.xMin, r.yMax)];
        var found = new Vector3[4];
        Vector2 center = On(place, r.center);
        for (int i = 0; i < 4; i++)
        {
            Vector2 from = On(place, corners[i]);
            Vector2 way = On(place, corners[(i + 1) % 4]) - from;
            var line = new Vector3(-way.y, way.x, way.y * from.x - way.x * from.y);
            // The corners of a mirrored rectangle are in reverse order. Make sure that the center is on the visible side.
            found[i] = line.x * center.x + line.y * center.y + line.z < 0f ? -line : line;
        }
        return found;
    }

    static Vector2 On(in Matrix4x4 m, Vector2 p) => new(m.m00 * p.x + m.m01 * p.y + m.m03, m.m10 * p.x + m.m11 * p.y + m.m13);
}
