/*
 * Stores a box as its center and half-sizes, and derives the size and both corners from them on
 * each access. Growing the box goes through SetMinMax, which converts two corners back to the
 * stored form. The overlap test and the transformation use the stored form directly and rely on
 * extents that are not negative.
 */
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>An axis-aligned bounding box, defined by its center and half its size.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public struct Bounds(Vector3 center, Vector3 size) : IEquatable<Bounds>
{
    public Vector3 center = center;
    public Vector3 extents = size * 0.5f;

    public Vector3 size
    {
        readonly get => extents * 2f;
        // The center stays, so the box grows or shrinks equally on both sides.
        set => extents = value * 0.5f;
    }

    public readonly Vector3 min => center - extents;
    public readonly Vector3 max => center + extents;

    public void SetMinMax(Vector3 min, Vector3 max)
    {
        // Must come before the center, which uses the new extents. Corners at 2 and 6 give an
        // extent of 2 and a center of 4.
        extents = (max - min) * 0.5f;
        center = min + extents;
    }

    /// <summary>
    /// A default box is the point at the origin, not an empty box, so growing one keeps the origin
    /// inside.
    /// </summary>
    public void Encapsulate(Vector3 point) => SetMinMax(Vector3.Min(min, point), Vector3.Max(max, point));

    public void Encapsulate(Bounds other) => SetMinMax(Vector3.Min(min, other.min), Vector3.Max(max, other.max));

    /// <summary>Returns whether the boxes overlap or touch.</summary>
    public readonly bool Intersects(Bounds other) =>
        MathF.Abs(center.x - other.center.x) <= extents.x + other.extents.x
        && MathF.Abs(center.y - other.center.y) <= extents.y + other.extents.y
        && MathF.Abs(center.z - other.center.z) <= extents.z + other.extents.z;

    /// <summary>
    /// A box of size 0 adds nothing to the extents, so points on the surface count as inside.
    /// </summary>
    public readonly bool Contains(Vector3 point) => Intersects(new Bounds(point, default));

    /// <summary>Returns the axis-aligned bounding box of the transformed box.</summary>
    public readonly Bounds Transform(in Matrix4x4 m) =>
        new()
        {
            center = m.MultiplyPoint3x4(center),
            extents = new(
                MathF.Abs(m.m00) * extents.x + MathF.Abs(m.m01) * extents.y + MathF.Abs(m.m02) * extents.z,
                MathF.Abs(m.m10) * extents.x + MathF.Abs(m.m11) * extents.y + MathF.Abs(m.m12) * extents.z,
                MathF.Abs(m.m20) * extents.x + MathF.Abs(m.m21) * extents.y + MathF.Abs(m.m22) * extents.z
            ),
        };

    public readonly bool Equals(Bounds other) => center.Equals(other.center) && extents.Equals(other.extents);

    public override readonly bool Equals(object? other) => other is Bounds b && Equals(b);

    public override readonly int GetHashCode() => HashCode.Combine(center, extents);

    public override readonly string ToString() => $"centre {center}, extents {extents}";
}
