using Engine;

namespace Modules.VoskMath;

/// <summary>
/// The vector functions of scripts. They are similar to those of the engine, but keep the thresholds and edge cases on which
/// existing scripts rely. Do not replace them with the engine's functions.
/// </summary>
static class VectorMath
{
    public const float Epsilon = 1e-5f;
    public const float DivisionGuard = 1e-6f;
    public const float ToDegrees = 57.295776f;
    public const float ToRadians = 0.017453292f;
    const float ParallelThreshold = 0.99999f;
    const float EqualityThreshold = 9.9999994e-11f;

    public static bool AreEqual(Vector3 a, Vector3 b) => (a - b).sqrMagnitude < EqualityThreshold;

    /// <summary>
    /// Clamps a blend weight to the range from 0 to 1, with a tolerance: values just above 0 become 0, and values just above 1
    /// do not change.
    /// </summary>
    public static float ClampWeight(float t) =>
        t - 1f > Epsilon ? 1f
        : t <= Epsilon ? 0f
        : t;

    public static float Length2D(Vector3 v) => MathF.Sqrt(v.x * v.x + v.z * v.z);

    /// <summary>Returns the normalized vector, or the vector itself if it is too short.</summary>
    public static Vector3 Normalized(Vector3 v)
    {
        float length = v.magnitude;
        return length > DivisionGuard ? v / length : v;
    }

    /// <summary>Returns the normalized vector, or zero if the vector is too short.</summary>
    public static Vector3 NormalizedOrZero(Vector3 v)
    {
        float length = v.magnitude;
        return length > Epsilon ? v / length : default;
    }

    public static Vector3 NormalizedOrZero2D(Vector3 v) => NormalizedOrZero(new(v.x, 0f, v.z));

    public static float Angle(Vector3 from, Vector3 to) =>
        MathF.Acos(Math.Clamp(Vector3.Dot(from, to) / (from.magnitude * to.magnitude), -1f, 1f)) * ToDegrees;

    public static float SignedAngle(Vector3 from, Vector3 to, Vector3 axis)
    {
        float angle = Angle(from, to);
        return Vector3.Dot(axis, Vector3.Cross(from, to)) < 0f ? -angle : angle;
    }

    public static Vector3 ClampMagnitude(Vector3 v, float maxLength) =>
        v.sqrMagnitude > maxLength * maxLength ? v / v.magnitude * maxLength : v;

    public static Vector3 Lerp(Vector3 a, Vector3 b, float t) => a * (1f - t) + b * t;

    public static Vector3 MoveTowards(Vector3 current, Vector3 target, float maxDistance)
    {
        Vector3 offset = target - current;
        if (offset.sqrMagnitude <= maxDistance * maxDistance)
            return target;
        float length = offset.magnitude;
        return length > Epsilon ? current + offset / length * maxDistance : current;
    }

    /// <summary>Returns a unit vector at a right angle to the given vector.</summary>
    public static Vector3 Orthonormal(Vector3 v)
    {
        const float InverseSqrt2 = 0.70710677f;
        if (MathF.Abs(v.z) > InverseSqrt2)
        {
            float k = 1f / MathF.Sqrt(v.y * v.y + v.z * v.z);
            return new(0f, -v.z * k, v.y * k);
        }
        // A short vector can also point along z.
        float squaredLength = v.x * v.x + v.y * v.y;
        if (squaredLength == 0f)
            return Vector3.right;
        float scale = 1f / MathF.Sqrt(squaredLength);
        return new(-v.y * scale, v.x * scale, 0f);
    }

    public static Vector3 Project(Vector3 v, Vector3 normal)
    {
        Vector3 scaled = normal * Vector3.Dot(v, normal);
        float squaredLength = normal.sqrMagnitude;
        return squaredLength > DivisionGuard ? scaled / squaredLength : scaled;
    }

    public static Vector3 Reflect(Vector3 direction, Vector3 normal) =>
        direction - normal * (2f * Vector3.Dot(normal, direction));

    /// <summary>
    /// Blends the direction and the length of two vectors, at a constant angular speed. The weight is clamped only if the vectors
    /// are almost parallel or one of them has almost no length.
    /// </summary>
    public static Vector3 Slerp(Vector3 a, Vector3 b, float t)
    {
        float lengthA = a.magnitude,
            lengthB = b.magnitude;
        if (lengthA < Epsilon || lengthB < Epsilon)
            return Lerp(a, b, ClampWeight(t));
        float cosine = Vector3.Dot(a, b) / (lengthA * lengthB);
        if (cosine > ParallelThreshold)
            return Lerp(a, b, ClampWeight(t));
        Vector3 direction = a / lengthA;
        Vector3 rotated =
            cosine < -ParallelThreshold
                ? Rotate(direction, Orthonormal(direction), t * MathF.PI)
                : Rotate(direction, NormalizedOrZero(Vector3.Cross(direction, b / lengthB)), MathF.Acos(cosine) * t);
        return rotated * (lengthA * (1f - t) + lengthB * t);
    }

    public static Vector3 RotateTowards(Vector3 current, Vector3 target, float maxRadians, float maxLengthChange)
    {
        float length = current.magnitude,
            targetLength = target.magnitude;
        if (length <= Epsilon || targetLength <= Epsilon)
            return MoveTowards(current, target, maxLengthChange);
        Vector3 direction = current / length,
            targetDirection = target / targetLength;
        float cosine = Vector3.Dot(direction, targetDirection);
        if (cosine > ParallelThreshold)
            return MoveTowards(current, target, maxLengthChange);
        Vector3 rotated =
            cosine < -ParallelThreshold
                ? Rotate(direction, Orthonormal(direction), MathF.Min(MathF.PI, maxRadians))
                : Rotate(
                    direction,
                    NormalizedOrZero(Vector3.Cross(direction, targetDirection)),
                    MathF.Min(MathF.Acos(cosine), maxRadians)
                );
        float lengthChange = targetLength - length;
        return rotated
            * (
                MathF.Abs(lengthChange) <= maxLengthChange ? targetLength : length + MathF.CopySign(maxLengthChange, lengthChange)
            );
    }

    /// <summary>Rotates a vector around a unit axis.</summary>
    static Vector3 Rotate(Vector3 v, Vector3 axis, float radians)
    {
        (float sin, float cos) = MathF.SinCos(radians);
        return v * cos + Vector3.Cross(axis, v) * sin + axis * (Vector3.Dot(axis, v) * (1f - cos));
    }

    /// <summary>
    /// Moves a vector toward a target like a critically damped spring. The caller must store the velocity between the calls.
    /// </summary>
    public static Vector3 SmoothDamp(
        Vector3 current,
        Vector3 target,
        ref Vector3 velocity,
        float smoothTime,
        float maxSpeed,
        float deltaTime
    )
    {
        smoothTime = MathF.Max(smoothTime, 0.0001f);
        float omega = 2f / smoothTime;
        float x = omega * deltaTime;
        float decay = 1f / (1f + x + 0.48f * x * x + 0.235f * x * x * x);
        Vector3 offset = ClampMagnitude(current - target, maxSpeed * smoothTime);
        Vector3 limitedTarget = current - offset;
        Vector3 temp = (velocity + offset * omega) * deltaTime;
        velocity = (velocity - temp * omega) * decay;
        Vector3 result = limitedTarget + (offset + temp) * decay;
        if (Vector3.Dot(target - current, result - target) > 0f)
        {
            velocity = default;
            return target;
        }
        return result;
    }

    /// <summary>
    /// Returns the angle in the x-z plane between the x axis and a vector, counted toward the z axis. The result is in radians,
    /// greater than 0 and at most 2π: a vector along x has the angle 2π.
    /// </summary>
    public static float Heading(Vector3 v)
    {
        const float QuarterTurn = MathF.PI / 2f,
            ThreeQuarterTurn = 4.712389f;
        if (MathF.Abs(v.x) < Epsilon)
            return v.z > 0f ? QuarterTurn : ThreeQuarterTurn;
        float angle = MathF.Atan(MathF.Abs(v.z / v.x));
        if (v.x > Epsilon)
            return v.z > 0f ? angle : 2f * MathF.PI - angle;
        return v.z > 0f ? MathF.PI - angle : MathF.PI + angle;
    }
}
