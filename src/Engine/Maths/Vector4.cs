/*
 * Does four-component float arithmetic in which w counts like the other components, also in
 * lengths, dot products and comparisons. Operators and static methods return new values, and the
 * length-based ones go through sqrMagnitude. Implicit conversions link the type to Vector3 in both
 * directions, but they fill in or drop w without any perspective division.
 */
using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Four floats, such as a homogeneous position, a plane or a shader constant.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public struct Vector4(float x, float y, float z, float w) : IEquatable<Vector4>
{
    public float x = x;
    public float y = y;
    public float z = z;
    public float w = w;

    public Vector4(Vector3 v, float w)
        : this(v.x, v.y, v.z, w) { }

    public static Vector4 zero => default;
    public static Vector4 one => new(1f, 1f, 1f, 1f);

    public readonly float sqrMagnitude => x * x + y * y + z * z + w * w;
    public readonly float magnitude => MathF.Sqrt(sqrMagnitude);

    /// <summary>Gets the vector with a length of 1, or zero if its length is 1e-5 or less.</summary>
    public readonly Vector4 normalized
    {
        get
        {
            float length = magnitude;
            // A NaN length also fails this comparison and gives zero.
            return length > 1e-5f ? this / length : default;
        }
    }

    public static float Dot(Vector4 a, Vector4 b) => a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;

    public static float Distance(Vector4 a, Vector4 b) => (a - b).magnitude;

    public static Vector4 Min(Vector4 a, Vector4 b) =>
        new(MathF.Min(a.x, b.x), MathF.Min(a.y, b.y), MathF.Min(a.z, b.z), MathF.Min(a.w, b.w));

    public static Vector4 Max(Vector4 a, Vector4 b) =>
        new(MathF.Max(a.x, b.x), MathF.Max(a.y, b.y), MathF.Max(a.z, b.z), MathF.Max(a.w, b.w));

    public static Vector4 Scale(Vector4 a, Vector4 b) => new(a.x * b.x, a.y * b.y, a.z * b.z, a.w * b.w);

    /// <summary>
    /// The sum may miss b by a rounding error even when the clamped t is 1.
    /// </summary>
    public static Vector4 Lerp(Vector4 a, Vector4 b, float t) => a + (b - a) * Mathf.Clamp01(t);

    public static Vector4 MoveTowards(Vector4 current, Vector4 target, float maxDistance)
    {
        Vector4 offset = target - current;
        float distance = offset.magnitude;
        // From zero to (2, 2, 2, 2) with a maxDistance of 1, the distance is 4 and each component
        // of the result is 0.5.
        return distance <= maxDistance || distance == 0f ? target : current + offset / distance * maxDistance;
    }

    public static Vector4 operator +(Vector4 a, Vector4 b) => new(a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w);

    public static Vector4 operator -(Vector4 a, Vector4 b) => new(a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w);

    public static Vector4 operator -(Vector4 a) => new(-a.x, -a.y, -a.z, -a.w);

    public static Vector4 operator *(Vector4 a, float b) => new(a.x * b, a.y * b, a.z * b, a.w * b);

    public static Vector4 operator *(float a, Vector4 b) => b * a;

    public static Vector4 operator /(Vector4 a, float b) => new(a.x / b, a.y / b, a.z / b, a.w / b);

    /// <summary>
    /// Returns whether two vectors are nearly equal: the squared distance is below 1e-10. <see cref="Equals(Vector4)"/> compares
    /// exactly.
    /// </summary>
    public static bool operator ==(Vector4 a, Vector4 b) => (a - b).sqrMagnitude < 9.9999994e-11f;

    public static bool operator !=(Vector4 a, Vector4 b) => !(a == b);

    /// <summary>
    /// Unlike ==, float.Equals treats NaN as equal to NaN, so such vectors can still be found as
    /// dictionary keys.
    /// </summary>
    public readonly bool Equals(Vector4 other) =>
        x.Equals(other.x) && y.Equals(other.y) && z.Equals(other.z) && w.Equals(other.w);

    public override readonly bool Equals(object? other) => other is Vector4 vector && Equals(vector);

    /// <summary>
    /// Agrees with Equals, not with ==: two vectors that are only nearly equal usually have
    /// different hash codes.
    /// </summary>
    public override readonly int GetHashCode() => HashCode.Combine(x, y, z, w);

    public override readonly string ToString() =>
        string.Create(CultureInfo.InvariantCulture, $"({x:F2}, {y:F2}, {z:F2}, {w:F2})");

    /// <summary>
    /// With w = 0 a matrix translation has no effect, as suits a direction. For a position, use the
    /// constructor and pass a w of 1.
    /// </summary>
    public static implicit operator Vector4(Vector3 v) => new(v.x, v.y, v.z, 0f);

    /// <summary>
    /// Drops w without dividing by it, so (2, 4, 6, 2) becomes (2, 4, 6), not (1, 2, 3).
    /// </summary>
    public static implicit operator Vector3(Vector4 v) => new(v.x, v.y, v.z);
}
