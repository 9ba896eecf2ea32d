/*
 * Represents the areas by which batching decides what can be drawn together: Union collects the
 * bounds of several parts, and Overlaps tells whether their drawing order matters.
 */
using System.Runtime.CompilerServices;

namespace Engine.UI;

/// <summary>An axis-aligned rectangle that is stored by its edges, so that comparisons are fast.</summary>
readonly record struct Box(float Left, float Bottom, float Right, float Top)
{
    /// <summary>
    /// The inverted infinite edges make this the neutral start for Union, because the first finite
    /// box replaces all four.
    /// </summary>
    public static readonly Box Empty = new(
        float.PositiveInfinity,
        float.PositiveInfinity,
        float.NegativeInfinity,
        float.NegativeInfinity
    );

    public static readonly Box Infinite = new(
        float.NegativeInfinity,
        float.NegativeInfinity,
        float.PositiveInfinity,
        float.PositiveInfinity
    );

    public bool IsEmpty => !(Left < Right && Bottom < Top);

    public static Box FromRect(in Rect r) => new(r.xMin, r.yMin, r.xMax, r.yMax);

    /// <summary>
    /// The comparisons are strict, so boxes that only share an edge do not overlap.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Overlaps(in Box o) => o.Left < Right && Left < o.Right && o.Bottom < Top && Bottom < o.Top;

    public bool Contains(in Box o) => Left <= o.Left && o.Right <= Right && Bottom <= o.Bottom && o.Top <= Top;

    public Box Union(in Box o) =>
        new(MathF.Min(Left, o.Left), MathF.Min(Bottom, o.Bottom), MathF.Max(Right, o.Right), MathF.Max(Top, o.Top));

    /// <summary>
    /// Boxes that are apart give inverted edges, which IsEmpty reports.
    /// </summary>
    public Box Intersect(in Box o) =>
        new(MathF.Max(Left, o.Left), MathF.Max(Bottom, o.Bottom), MathF.Min(Right, o.Right), MathF.Min(Top, o.Top));

    /// <summary>Returns the bounding box of the transformed rectangle.</summary>
    public Box Transform(in Matrix4x4 m)
    {
        // The sums below would turn the infinite edges of Empty into NaN.
        if (Left > Right)
            return Empty;
        float x = m.m03 + m.m00 * (Left + Right) * 0.5f + m.m01 * (Bottom + Top) * 0.5f;
        float y = m.m13 + m.m10 * (Left + Right) * 0.5f + m.m11 * (Bottom + Top) * 0.5f;
        // Absolute factors keep the half extents positive under rotation: a 4 by 2 box turned by
        // 90 degrees gets w = 1 and h = 2.
        float w = (MathF.Abs(m.m00) * (Right - Left) + MathF.Abs(m.m01) * (Top - Bottom)) * 0.5f;
        float h = (MathF.Abs(m.m10) * (Right - Left) + MathF.Abs(m.m11) * (Top - Bottom)) * 0.5f;
        return new(x - w, y - h, x + w, y + h);
    }
}
