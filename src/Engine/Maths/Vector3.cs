using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A position, direction or scale in 3D space. The coordinate system is left-handed, with +y up and +z forward.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
public struct Vector3(float x, float y, float z) : IEquatable<Vector3>
{
    public float x = x;
    public float y = y;
    public float z = z;

    public static Vector3 zero => default;
    public static Vector3 one => new(1f, 1f, 1f);
    public static Vector3 right => new(1f, 0f, 0f);
    public static Vector3 left => new(-1f, 0f, 0f);
    public static Vector3 up => new(0f, 1f, 0f);
    public static Vector3 down => new(0f, -1f, 0f);
    public static Vector3 forward => new(0f, 0f, 1f);
    public static Vector3 back => new(0f, 0f, -1f);

    public readonly float sqrMagnitude => x * x + y * y + z * z;
    public readonly float magnitude => MathF.Sqrt(sqrMagnitude);

    /// <summary>Gets the vector with a length of 1, or zero if its length is 1e-5 or less.</summary>
    public readonly Vector3 normalized
    {
        get
        {
            float length = magnitude;
            return length > 1e-5f ? this / length : default;
        }
    }

    public static float Dot(Vector3 a, Vector3 b) => a.x * b.x + a.y * b.y + a.z * b.z;

    public static float Distance(Vector3 a, Vector3 b) => (a - b).magnitude;

    public static Vector3 Min(Vector3 a, Vector3 b) => new(MathF.Min(a.x, b.x), MathF.Min(a.y, b.y), MathF.Min(a.z, b.z));

    public static Vector3 Max(Vector3 a, Vector3 b) => new(MathF.Max(a.x, b.x), MathF.Max(a.y, b.y), MathF.Max(a.z, b.z));

    public static Vector3 Scale(Vector3 a, Vector3 b) => new(a.x * b.x, a.y * b.y, a.z * b.z);

    public static Vector3 Lerp(Vector3 a, Vector3 b, float t) => a + (b - a) * Mathf.Clamp01(t);

    public static Vector3 MoveTowards(Vector3 current, Vector3 target, float maxDistance)
    {
        Vector3 offset = target - current;
        float distance = offset.magnitude;
        return distance <= maxDistance || distance == 0f ? target : current + offset / distance * maxDistance;
    }

    public static Vector3 Cross(Vector3 a, Vector3 b) => new(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x);

    public static Vector3 Project(Vector3 vector, Vector3 onNormal)
    {
        float normalSqrMagnitude = onNormal.sqrMagnitude;
        return normalSqrMagnitude < float.Epsilon ? default : onNormal * (Dot(vector, onNormal) / normalSqrMagnitude);
    }

    public static Vector3 ProjectOnPlane(Vector3 vector, Vector3 planeNormal) => vector - Project(vector, planeNormal);

    /// <summary>Returns the angle between two directions in degrees, from 0 to 180.</summary>
    public static float Angle(Vector3 from, Vector3 to)
    {
        float lengthProduct = MathF.Sqrt(from.sqrMagnitude * to.sqrMagnitude);
        return lengthProduct < 1e-15f ? 0f : MathF.Acos(Math.Clamp(Dot(from, to) / lengthProduct, -1f, 1f)) * Mathf.Rad2Deg;
    }

    /// <summary>
    /// Returns the angle between two directions in degrees. The angle is positive if the rotation about <paramref name="axis"/>
    /// is positive.
    /// </summary>
    public static float SignedAngle(Vector3 from, Vector3 to, Vector3 axis) =>
        Dot(axis, Cross(from, to)) < 0f ? -Angle(from, to) : Angle(from, to);

    /// <summary>
    /// Moves a vector smoothly toward the target, like a critically damped spring. The caller must store the velocity between
    /// the calls. A negative <paramref name="deltaTime"/> stands for the duration of the frame.
    /// </summary>
    public static Vector3 SmoothDamp(
        Vector3 current,
        Vector3 target,
        ref Vector3 velocity,
        float smoothTime,
        float maxSpeed = float.PositiveInfinity,
        float deltaTime = -1f
    )
    {
        var (omega, decay) = Mathf.GetSpringParameters(ref smoothTime, ref deltaTime);
        if (deltaTime == 0f)
            return current;
        Vector3 change = current - target;
        float maxChange = maxSpeed * smoothTime;
        if (change.sqrMagnitude > maxChange * maxChange)
            change = change.normalized * maxChange;
        Vector3 goal = current - change;
        Vector3 temp = (velocity + omega * change) * deltaTime;
        velocity = (velocity - omega * temp) * decay;
        Vector3 result = goal + (change + temp) * decay;
        if (Dot(target - current, result - target) > 0f)
        {
            result = target;
            velocity = default;
        }
        return result;
    }

    public static Vector3 operator +(Vector3 a, Vector3 b) => new(a.x + b.x, a.y + b.y, a.z + b.z);

    public static Vector3 operator -(Vector3 a, Vector3 b) => new(a.x - b.x, a.y - b.y, a.z - b.z);

    public static Vector3 operator -(Vector3 a) => new(-a.x, -a.y, -a.z);

    public static Vector3 operator *(Vector3 a, float b) => new(a.x * b, a.y * b, a.z * b);

    public static Vector3 operator *(float a, Vector3 b) => b * a;

    public static Vector3 operator /(Vector3 a, float b) => new(a.x / b, a.y / b, a.z / b);

    /// <summary>
    /// Returns whether two vectors are nearly equal: the squared distance is below 1e-10. <see cref="Equals(Vector3)"/> compares
    /// exactly.
    /// </summary>
    public static bool operator ==(Vector3 a, Vector3 b) => (a - b).sqrMagnitude < 9.9999994e-11f;

    public static bool operator !=(Vector3 a, Vector3 b) => !(a == b);

    public readonly bool Equals(Vector3 other) => x.Equals(other.x) && y.Equals(other.y) && z.Equals(other.z);

    public override readonly bool Equals(object? other) => other is Vector3 vector && Equals(vector);

    public override readonly int GetHashCode() => HashCode.Combine(x, y, z);

    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture, $"({x:F2}, {y:F2}, {z:F2})");

    public static implicit operator Vector2(Vector3 v) => new(v.x, v.y);
}
