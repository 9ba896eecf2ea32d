using Engine;

namespace Modules.VoskMath;

/// <summary>
/// The rotation operations of scripts, with the thresholds and edge cases that the game's scripts were written against. Euler
/// angles are degrees, applied about z, then x, then y.
/// </summary>
static class QuaternionMaths
{
    const float NearlySame = 0.99999f;

    public static bool Same(Quaternion a, Quaternion b) => Quaternion.Dot(a, b) > NearlySame;

    static float Length(Quaternion q) => MathF.Sqrt(Quaternion.Dot(q, q));

    public static Quaternion Normalized(Quaternion q)
    {
        float length = Length(q);
        return length < VectorMaths.Epsilon ? default : Scale(q, 1f / length);
    }

    static Quaternion Scale(Quaternion q, float s) => new(q.x * s, q.y * s, q.z * s, q.w * s);

    static Quaternion Blend(Quaternion a, float ka, Quaternion b, float kb) =>
        new(a.x * ka + b.x * kb, a.y * ka + b.y * kb, a.z * ka + b.z * kb, a.w * ka + b.w * kb);

    /// <summary>The angles as they come out of the formulas, not wrapped into a full turn.</summary>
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
            // Looking straight up or down, turns about y and z are one: y takes them all.
            float plus = xy + zw,
                minus = xy - zw;
            y = MathF.Atan2(plus * (yz + xw) + (xw - yz) * minus, (xw - yz) * (yz + xw) - plus * minus);
            z = 0f;
        }
        return new Vector3(x, y, z) * VectorMaths.ToDegrees;
    }

    public static Quaternion AngleAxis(float degrees, Vector3 axis)
    {
        float length = axis.magnitude;
        if (length <= VectorMaths.Epsilon)
            return Quaternion.identity;
        (float sin, float cos) = MathF.SinCos(degrees * VectorMaths.ToRadians * 0.5f);
        Vector3 v = axis / length * sin;
        return new(v.x, v.y, v.z, cos);
    }

    /// <summary>The angle in radians, with its axis. Only a unit quaternion has them; else 0, and the axis stays.</summary>
    public static float ToAngleAxis(Quaternion q, ref Vector3 axis)
    {
        if (MathF.Abs(Quaternion.Dot(q, q) - 1f) > VectorMaths.DivisionGuard)
            return 0f;
        float angle = 2f * MathF.Acos(Math.Clamp(q.w, -1f, 1f));
        // Neither no turn nor a full one has an axis.
        float square = 1f - q.w * q.w;
        axis =
            MathF.Abs(angle) > VectorMaths.DivisionGuard && square > 0f
                ? new Vector3(q.x, q.y, q.z) / MathF.Sqrt(square)
                : Vector3.right;
        return angle;
    }

    public static float Angle(Quaternion a, Quaternion b)
    {
        float dot = MathF.Min(MathF.Abs(Quaternion.Dot(a, b)), 1f);
        return dot > NearlySame ? 0f : 2f * MathF.Acos(dot) * VectorMaths.ToDegrees;
    }

    /// <summary>The straight blend the short way round; the weight is clamped.</summary>
    public static Quaternion Lerp(Quaternion a, Quaternion b, float t)
    {
        t = VectorMaths.Clamp(t);
        return Normalized(Blend(a, 1f - t, b, Quaternion.Dot(a, b) < 0f ? -t : t));
    }

    /// <summary>The blend at constant angular speed the short way round; the weight is not clamped here.</summary>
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

    public static Quaternion RotateTowards(Quaternion from, Quaternion to, float mostDegrees)
    {
        float angle = Angle(from, to);
        return angle == 0f ? to : Slerp(from, to, MathF.Min(1f, mostDegrees / angle));
    }

    /// <summary>The shortest turn that takes one direction to the other; none for a vector without direction.</summary>
    public static Quaternion FromToRotation(Vector3 from, Vector3 to)
    {
        float fromLength = from.magnitude,
            toLength = to.magnitude;
        if (fromLength < VectorMaths.Epsilon || toLength < VectorMaths.Epsilon)
            return Quaternion.identity;
        Vector3 a = from / fromLength,
            b = to / toLength;
        float dot = Vector3.Dot(a, b);
        if (dot < -0.999999f)
        {
            Vector3 axis = VectorMaths.Orthonormal(a);
            return new(axis.x, axis.y, axis.z, 0f);
        }
        var cross = Vector3.Cross(a, b);
        return Normalized(new(cross.x, cross.y, cross.z, 1f + dot));
    }

    /// <summary>The rotation whose z axis looks along the view; false when view and up give none.</summary>
    public static bool TryLook(Vector3 view, Vector3 up, out Quaternion rotation)
    {
        rotation = default;
        float length = view.magnitude;
        if (length < VectorMaths.Epsilon)
            return false;
        Vector3 z = view / length;
        var x = Vector3.Cross(up, z);
        float side = x.magnitude;
        if (side < VectorMaths.Epsilon)
            return false;
        x /= side;
        var y = Vector3.Cross(z, x);
        if (MathF.Abs(y.sqrMagnitude - 1f) > VectorMaths.DivisionGuard)
            return false;
        rotation = Quaternion.FromAxes(x, y, z);
        return true;
    }
}
