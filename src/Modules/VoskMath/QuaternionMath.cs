using Engine;

namespace Modules.VoskMath;

/// <summary>
/// The rotation functions of scripts. They keep the thresholds and edge cases on which existing scripts rely. Euler angles are in
/// degrees and are applied around z, then x, then y.
/// </summary>
static class QuaternionMath
{
    const float EqualityThreshold = 0.99999f;

    public static bool AreEqual(Quaternion a, Quaternion b) => Quaternion.Dot(a, b) > EqualityThreshold;

    static float Length(Quaternion q) => MathF.Sqrt(Quaternion.Dot(q, q));

    public static Quaternion Normalized(Quaternion q)
    {
        float length = Length(q);
        return length < VectorMath.Epsilon ? default : Scale(q, 1f / length);
    }

    static Quaternion Scale(Quaternion q, float s) => new(q.x * s, q.y * s, q.z * s, q.w * s);

    static Quaternion Blend(Quaternion a, float weightA, Quaternion b, float weightB) =>
        new(
            a.x * weightA + b.x * weightB,
            a.y * weightA + b.y * weightB,
            a.z * weightA + b.z * weightB,
            a.w * weightA + b.w * weightB
        );

    /// <summary>
    /// Returns the Euler angles in degrees. They can be negative: x is from -90 to 90, y and z are from -180 to 180.
    /// </summary>
    public static Vector3 ToEuler(Quaternion q)
    {
        float xx = q.x * q.x,
            yy = q.y * q.y,
            zz = q.z * q.z,
            ww = q.w * q.w;
        float xy = q.x * q.y,
            xz = q.x * q.z,
            xw = q.x * q.w,
            yz = q.y * q.z,
            yw = q.y * q.w,
            zw = q.z * q.w;
        float x = -MathF.Asin(Math.Clamp(2f * (yz - xw), -1f, 1f));
        float y,
            z;
        if (MathF.Abs(yz - xw) < 0.499999f)
        {
            y = MathF.Atan2(2f * (xz + yw), ww + zz - xx - yy);
            z = MathF.Atan2(2f * (xy + zw), ww + yy - zz - xx);
        }
        else
        {
            // When looking straight up or down, rotations around y and z have the same effect, so y gets their sum.
            float sum = xy + zw,
                difference = xy - zw;
            y = MathF.Atan2(sum * (yz + xw) + (xw - yz) * difference, (xw - yz) * (yz + xw) - sum * difference);
            z = 0f;
        }
        return new Vector3(x, y, z) * VectorMath.ToDegrees;
    }

    public static Quaternion AngleAxis(float degrees, Vector3 axis)
    {
        float length = axis.magnitude;
        if (length <= VectorMath.Epsilon)
            return Quaternion.identity;
        (float sin, float cos) = MathF.SinCos(degrees * VectorMath.ToRadians * 0.5f);
        Vector3 v = axis / length * sin;
        return new(v.x, v.y, v.z, cos);
    }

    /// <summary>
    /// Returns the angle in radians and sets the axis. If the length of the quaternion is not 1, returns 0 and does not change
    /// the axis.
    /// </summary>
    public static float ToAngleAxis(Quaternion q, ref Vector3 axis)
    {
        if (MathF.Abs(Quaternion.Dot(q, q) - 1f) > VectorMath.DivisionGuard)
            return 0f;
        float angle = 2f * MathF.Acos(Math.Clamp(q.w, -1f, 1f));
        // The identity and a full turn have no axis.
        float squaredSine = 1f - q.w * q.w;
        axis =
            MathF.Abs(angle) > VectorMath.DivisionGuard && squaredSine > 0f
                ? new Vector3(q.x, q.y, q.z) / MathF.Sqrt(squaredSine)
                : Vector3.right;
        return angle;
    }

    public static float Angle(Quaternion a, Quaternion b)
    {
        float dot = MathF.Min(MathF.Abs(Quaternion.Dot(a, b)), 1f);
        return dot > EqualityThreshold ? 0f : 2f * MathF.Acos(dot) * VectorMath.ToDegrees;
    }

    /// <summary>Blends two rotations linearly along the shorter path. The weight is clamped.</summary>
    public static Quaternion Lerp(Quaternion a, Quaternion b, float t)
    {
        t = VectorMath.ClampWeight(t);
        return Normalized(Blend(a, 1f - t, b, Quaternion.Dot(a, b) < 0f ? -t : t));
    }

    /// <summary>
    /// Blends two rotations at a constant angular speed along the shorter path. The weight is clamped only if the rotations are
    /// similar.
    /// </summary>
    public static Quaternion Slerp(Quaternion a, Quaternion b, float t)
    {
        float dot = Quaternion.Dot(a, b);
        if (dot < 0f)
        {
            b = Scale(b, -1f);
            dot = -dot;
        }
        if (dot >= 0.95f)
            return Lerp(a, b, t);
        float angle = MathF.Acos(dot);
        float sin = MathF.Sin(angle);
        return Blend(a, MathF.Sin((1f - t) * angle) / sin, b, MathF.Sin(t * angle) / sin);
    }

    public static Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegrees)
    {
        float angle = Angle(from, to);
        return angle == 0f ? to : Slerp(from, to, MathF.Min(1f, maxDegrees / angle));
    }

    /// <summary>
    /// Returns the smallest rotation from one direction to another, or the identity if one of the vectors has no length.
    /// </summary>
    public static Quaternion FromToRotation(Vector3 from, Vector3 to)
    {
        float fromLength = from.magnitude,
            toLength = to.magnitude;
        if (fromLength < VectorMath.Epsilon || toLength < VectorMath.Epsilon)
            return Quaternion.identity;
        Vector3 a = from / fromLength,
            b = to / toLength;
        float dot = Vector3.Dot(a, b);
        if (dot < -0.999999f)
        {
            Vector3 axis = VectorMath.Orthonormal(a);
            return new(axis.x, axis.y, axis.z, 0f);
        }
        var cross = Vector3.Cross(a, b);
        return Normalized(new(cross.x, cross.y, cross.z, 1f + dot));
    }

    /// <summary>
    /// Calculates the rotation whose z axis points along the view. Returns false if the two directions do not define a rotation.
    /// </summary>
    public static bool TryLookRotation(Vector3 view, Vector3 up, out Quaternion rotation)
    {
        rotation = default;
        float length = view.magnitude;
        if (length < VectorMath.Epsilon)
            return false;
        Vector3 z = view / length;
        var x = Vector3.Cross(up, z);
        float sideLength = x.magnitude;
        if (sideLength < VectorMath.Epsilon)
            return false;
        x /= sideLength;
        var y = Vector3.Cross(z, x);
        if (MathF.Abs(y.sqrMagnitude - 1f) > VectorMath.DivisionGuard)
            return false;
        rotation = Quaternion.FromAxes(x, y, z);
        return true;
    }
}
