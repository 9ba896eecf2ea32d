/*
 * Does two-component float arithmetic by value: operators and static methods return a new vector
 * and leave their operands alone. Lengths, distances, normalizing, MoveTowards and the == operator
 * all rest on sqrMagnitude, so a change there reaches them all. Equality has two forms, a tolerant
 * == and an exact Equals, and the hash code belongs to the exact one.
 */
using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A point or direction in a plane, or a texture coordinate.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public struct Vector2(float x, float y) : IEquatable<Vector2>
{
    public float x = x;
    public float y = y;

    public static Vector2 zero => default;
    public static Vector2 one => new(1f, 1f);
    public static Vector2 right => new(1f, 0f);
    public static Vector2 up => new(0f, 1f);

    public readonly float sqrMagnitude => x * x + y * y;
    public readonly float magnitude => MathF.Sqrt(sqrMagnitude);

    /// <summary>Gets the vector with a length of 1, or zero if its length is 1e-5 or less.</summary>
    public readonly Vector2 normalized
    {
        get
        {
            float length = magnitude;
            return length > 1e-5f ? this / length : default;
        }
    }

    public static float Dot(Vector2 a, Vector2 b) => a.x * b.x + a.y * b.y;

    public static float Distance(Vector2 a, Vector2 b) => (a - b).magnitude;

    /// <summary>
    /// Works per component, so the result may be neither input: (1, 5) and (3, 2) give (1, 2).
    /// </summary>
    public static Vector2 Min(Vector2 a, Vector2 b) => new(MathF.Min(a.x, b.x), MathF.Min(a.y, b.y));

    public static Vector2 Max(Vector2 a, Vector2 b) => new(MathF.Max(a.x, b.x), MathF.Max(a.y, b.y));

    public static Vector2 Scale(Vector2 a, Vector2 b) => new(a.x * b.x, a.y * b.y);

    public static Vector2 Lerp(Vector2 a, Vector2 b, float t) => a + (b - a) * Mathf.Clamp01(t);

    public static Vector2 MoveTowards(Vector2 current, Vector2 target, float maxDistance)
    {
        Vector2 offset = target - current;
        float distance = offset.magnitude;
        // Returning the target itself prevents overshooting and rounding errors at the end. From
        // (0, 0) to (3, 4) with a maxDistance of 2, the distance is 5 and the result (1.2, 1.6). A
        // negative maxDistance moves away from the target, and there the zero check prevents 0 /
        // 0.
        return distance <= maxDistance || distance == 0f ? target : current + offset / distance * maxDistance;
    }

    public static Vector2 operator +(Vector2 a, Vector2 b) => new(a.x + b.x, a.y + b.y);

    public static Vector2 operator -(Vector2 a, Vector2 b) => new(a.x - b.x, a.y - b.y);

    public static Vector2 operator -(Vector2 a) => new(-a.x, -a.y);

    public static Vector2 operator *(Vector2 a, float b) => new(a.x * b, a.y * b);

    public static Vector2 operator *(float a, Vector2 b) => b * a;

    public static Vector2 operator /(Vector2 a, float b) => new(a.x / b, a.y / b);

    /// <summary>
    /// Returns whether two vectors are nearly equal: the squared distance is below 1e-10. <see cref="Equals(Vector2)"/> compares
    /// exactly.
    /// </summary>
    public static bool operator ==(Vector2 a, Vector2 b) => (a - b).sqrMagnitude < 9.9999994e-11f;

    /// <summary>
    /// A vector with a NaN or infinite component differs even from itself here, because the squared
    /// distance becomes NaN.
    /// </summary>
    public static bool operator !=(Vector2 a, Vector2 b) => !(a == b);

    public readonly bool Equals(Vector2 other) => x.Equals(other.x) && y.Equals(other.y);

    public override readonly bool Equals(object? other) => other is Vector2 vector && Equals(vector);

    public override readonly int GetHashCode() => HashCode.Combine(x, y);

    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture, $"({x:F2}, {y:F2})");

    public static implicit operator Vector3(Vector2 v) => new(v.x, v.y, 0f);
}
