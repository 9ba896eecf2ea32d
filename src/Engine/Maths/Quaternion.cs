/*
 * Represents rotations as four floats and converts them from and to Euler angles, an axis with an
 * angle, and direction vectors. LookRotation builds three perpendicular axes and passes them to
 * FromAxes, or falls back to FromToRotation when the up vector gives no side direction.
 * RotateTowards measures with Angle and moves with Slerp, which hands small angles to Lerp. The
 * formulas for turning vectors, inverting and measuring angles expect length 1. A quaternion and
 * its negation are the same rotation, so comparisons and interpolation have to deal with the sign
 * of Dot.
 */
using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A rotation. Euler angles are in degrees and applied in the order z, x, y.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct Quaternion(float x, float y, float z, float w) : IEquatable<Quaternion>
{
    /// <summary>
    /// For a rotation by an angle around a unit axis, x, y and z are the axis times the sine of
    /// half the angle, and w is the cosine of that half.
    /// </summary>
    public float x = x;
    public float y = y;
    public float z = z;
    public float w = w;

    public static Quaternion identity => new(0f, 0f, 0f, 1f);

    public readonly Quaternion normalized
    {
        get
        {
            float length = MathF.Sqrt(Dot(this, this));
            // The default struct value has four zeros and no direction to scale, so it becomes the
            // identity instead of dividing by zero.
            return length < float.Epsilon ? identity : new(x / length, y / length, z / length, w / length);
        }
    }

    /// <summary>Gets or sets the Euler angles in degrees, each from 0 to below 360.</summary>
    public Vector3 eulerAngles
    {
        // Reading back may give other angles for the same rotation, because the pitch is taken
        // from -90 to 90 degrees: (100, 0, 0) returns as about (80, 180, 180).
        readonly get => ToEuler(this);
        set => this = Euler(value);
    }

    public static Quaternion Euler(Vector3 degrees) => Euler(degrees.x, degrees.y, degrees.z);

    public static Quaternion Euler(float x, float y, float z)
    {
        (float sx, float cx) = MathF.SinCos(x * Mathf.Deg2Rad * 0.5f);
        (float sy, float cy) = MathF.SinCos(y * Mathf.Deg2Rad * 0.5f);
        (float sz, float cz) = MathF.SinCos(z * Mathf.Deg2Rad * 0.5f);
        // This is the product y * x * z of the three single-axis rotations, written out. Euler(90,
        // 0, 0) gives about (0.707, 0, 0, 0.707), which turns +z to -y.
        return new(
            cy * sx * cz + sy * cx * sz,
            sy * cx * cz - cy * sx * sz,
            cy * cx * sz - sy * sx * cz,
            cy * cx * cz + sy * sx * sz
        );
    }

    static Vector3 ToEuler(Quaternion rotation)
    {
        Quaternion q = rotation.normalized;
        Vector3 forward = q * Vector3.forward;
        float horizontalLength = MathF.Sqrt(forward.x * forward.x + forward.z * forward.z);
        // A positive pitch turns the forward axis down, hence the minus sign.
        float pitch = MathF.Atan2(-forward.y, horizontalLength);
        float yaw,
            roll;
        if (horizontalLength < 1e-4f)
        {
            // When the rotation looks straight up or down, yaw and roll have the same axis, so the whole angle becomes yaw.
            Vector3 right = q * Vector3.right;
            yaw = MathF.Atan2(-right.z, right.x);
            roll = 0f;
        }
        else
        {
            yaw = MathF.Atan2(forward.x, forward.z);
            // Both y components contain the cosine of the pitch as a factor, which cancels in
            // Atan2. Near straight up or down it approaches 0, so that case is handled above.
            roll = MathF.Atan2((q * Vector3.right).y, (q * Vector3.up).y);
        }
        return new(ToPositiveDegrees(pitch), ToPositiveDegrees(yaw), ToPositiveDegrees(roll));

        static float ToPositiveDegrees(float angle)
        {
            float degrees = angle * Mathf.Rad2Deg;
            // -90 becomes 270. The remainder matters for tiny negative angles, where adding 360
            // rounds to exactly 360 and must become 0.
            return degrees >= 0f ? degrees : (degrees + 360f) % 360f;
        }
    }

    public static Quaternion AngleAxis(float degrees, Vector3 axis)
    {
        Vector3 unit = axis.normalized;
        if (unit.sqrMagnitude == 0f)
            return identity;
        (float sin, float cos) = MathF.SinCos(degrees * Mathf.Deg2Rad * 0.5f);
        return new(unit.x * sin, unit.y * sin, unit.z * sin, cos);
    }

    /// <summary>
    /// Returns the rotation whose +z axis points along <paramref name="forward"/>, or the identity if the vector is zero.
    /// </summary>
    public static Quaternion LookRotation(Vector3 forward) => LookRotation(forward, Vector3.up);

    public static Quaternion LookRotation(Vector3 forward, Vector3 up)
    {
        Vector3 f = forward.normalized;
        if (f.sqrMagnitude == 0f)
            return identity;
        Vector3 r = Vector3.Cross(up, f).normalized;
        // The cross product vanishes if up is zero or parallel to forward. Any roll is then
        // acceptable, so the direct turn from +z is used.
        if (r.sqrMagnitude == 0f)
            return FromToRotation(Vector3.forward, f);
        // The given up vector is only a hint. This one is perpendicular to both other axes and
        // already has length 1, as FromAxes requires.
        var u = Vector3.Cross(f, r);
        return FromAxes(r, u, f);
    }

    /// <summary>
    /// Returns the rotation that turns the coordinate axes to the three given directions, which must be perpendicular and of
    /// length 1.
    /// </summary>
    public static Quaternion FromAxes(Vector3 right, Vector3 up, Vector3 forward)
    {
        float trace = right.x + up.y + forward.z;
        // The trace equals 4w² - 1, so here w is above 0.5 and s, which is 4w, is a good divisor.
        if (trace > 0f)
        {
            float s = MathF.Sqrt(trace + 1f) * 2f;
            return new((up.z - forward.y) / s, (forward.x - right.z) / s, (right.y - up.x) / s, 0.25f * s);
        }
        // With a small w, the largest diagonal element shows which of x, y and z is largest, and s
        // becomes four times that component. A half turn around y has the diagonal (-1, 1, -1),
        // which leads to s = 4 and the result (0, 1, 0, 0).
        if (right.x >= up.y && right.x >= forward.z)
        {
            float s = MathF.Sqrt(1f + right.x - up.y - forward.z) * 2f;
            return new(0.25f * s, (right.y + up.x) / s, (right.z + forward.x) / s, (up.z - forward.y) / s);
        }
        if (up.y > forward.z)
        {
            float s = MathF.Sqrt(1f + up.y - right.x - forward.z) * 2f;
            return new((up.x + right.y) / s, 0.25f * s, (forward.y + up.z) / s, (forward.x - right.z) / s);
        }
        else
        {
            float s = MathF.Sqrt(1f + forward.z - right.x - up.y) * 2f;
            return new((forward.x + right.z) / s, (forward.y + up.z) / s, 0.25f * s, (right.y - up.x) / s);
        }
    }

    public static Quaternion FromToRotation(Vector3 from, Vector3 to)
    {
        Vector3 a = from.normalized,
            b = to.normalized;
        float dot = Vector3.Dot(a, b);
        // Opposite directions have no usable cross product, so a half turn is made around a vector
        // perpendicular to a. The up vector replaces the right vector if a lies along the x axis.
        if (dot < -0.999999f)
        {
            var side = Vector3.Cross(Vector3.right, a);
            return AngleAxis(180f, side.sqrMagnitude < 1e-6f ? Vector3.Cross(Vector3.up, a) : side);
        }
        var axis = Vector3.Cross(a, b);
        // The axis has length sin(angle) and w is 1 + cos(angle). Normalizing yields the sine and
        // cosine of half the angle: from +x to +y, (0, 0, 1, 1) becomes (0, 0, 0.707, 0.707).
        return new Quaternion(axis.x, axis.y, axis.z, 1f + dot).normalized;
    }

    /// <summary>
    /// Negating the axis reverses the rotation. This is the exact inverse only for length 1, as
    /// nothing is divided by the squared length.
    /// </summary>
    public static Quaternion Inverse(Quaternion q) => new(-q.x, -q.y, -q.z, q.w);

    public static float Dot(Quaternion a, Quaternion b) => a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;

    /// <summary>Returns the angle between two rotations in degrees.</summary>
    public static float Angle(Quaternion a, Quaternion b)
    {
        // Rounding can push the dot product above 1, where Acos returns NaN. Differences below
        // about 0.16 degrees count as 0.
        float dot = MathF.Min(MathF.Abs(Dot(a, b)), 1f);
        return dot > 0.999999f ? 0f : MathF.Acos(dot) * 2f * Mathf.Rad2Deg;
    }

    /// <summary>Interpolates linearly between two rotations along the shortest path and normalizes the result.</summary>
    public static Quaternion Lerp(Quaternion a, Quaternion b, float t)
    {
        t = Mathf.Clamp01(t);
        // A negative dot product means that b is stored with the opposite sign, so its weight is
        // negated to avoid the long way round.
        float s = Dot(a, b) < 0f ? -t : t;
        float k = 1f - t;
        return new Quaternion(a.x * k + b.x * s, a.y * k + b.y * s, a.z * k + b.z * s, a.w * k + b.w * s).normalized;
    }

    /// <summary>Interpolates between two rotations along the shortest path with constant angular speed.</summary>
    public static Quaternion Slerp(Quaternion a, Quaternion b, float t)
    {
        t = Mathf.Clamp01(t);
        float dot = Dot(a, b);
        float sign = dot < 0f ? -1f : 1f;
        dot *= sign;
        // The sine used as divisor below approaches 0 for nearly equal rotations. Lerp is close
        // enough there and corrects the sign itself.
        if (dot > 0.9995f)
            return Lerp(a, b, t);
        float angle = MathF.Acos(dot);
        float sin = MathF.Sin(angle);
        // At t = 0.5 between rotations 90 degrees apart, the angle here is 45 degrees and both
        // weights are 0.383 / 0.707 = 0.541.
        float ka = MathF.Sin((1f - t) * angle) / sin;
        float kb = MathF.Sin(t * angle) / sin * sign;
        return new(a.x * ka + b.x * kb, a.y * ka + b.y * kb, a.z * ka + b.z * kb, a.w * ka + b.w * kb);
    }

    public static Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegrees)
    {
        float angle = Angle(from, to);
        // With 90 degrees left and a limit of 30, t is 1/3. Returning the target first also avoids
        // dividing by an angle of 0 when the limit is not negative.
        return angle <= maxDegrees ? to : Slerp(from, to, maxDegrees / angle);
    }

    /// <summary>Combines two rotations: <paramref name="b"/> is applied first, then <paramref name="a"/>.</summary>
    public static Quaternion operator *(Quaternion a, Quaternion b) =>
        new(
            a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
            a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z
        );

    public static Vector3 operator *(Quaternion q, Vector3 v)
    {
        // Two cross products give the same result as q * v * Inverse(q) for a quaternion of length
        // 1, with less arithmetic.
        Vector3 axis = new(q.x, q.y, q.z);
        Vector3 t = 2f * Vector3.Cross(axis, v);
        return v + q.w * t + Vector3.Cross(axis, t);
    }

    /// <summary>
    /// Returns whether two quaternions describe nearly the same rotation. <see cref="Equals(Quaternion)"/> compares exactly.
    /// </summary>
    public static bool operator ==(Quaternion a, Quaternion b) => MathF.Abs(Dot(a, b)) > 0.999999f;

    public static bool operator !=(Quaternion a, Quaternion b) => !(a == b);

    public readonly bool Equals(Quaternion other) =>
        x.Equals(other.x) && y.Equals(other.y) && z.Equals(other.z) && w.Equals(other.w);

    public override readonly bool Equals(object? other) => other is Quaternion q && Equals(q);

    /// <summary>
    /// The hash agrees with Equals, not with the == operator: q and its negation are equal by ==,
    /// yet are different dictionary keys.
    /// </summary>
    public override readonly int GetHashCode() => HashCode.Combine(x, y, z, w);

    public override readonly string ToString() =>
        string.Create(CultureInfo.InvariantCulture, $"({x:F5}, {y:F5}, {z:F5}, {w:F5})");
}
