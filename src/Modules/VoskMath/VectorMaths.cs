using Engine;

namespace Modules.VoskMath;

/// <summary>
/// The vector functions of scripts. They are similar to those of the engine, but keep the thresholds and edge cases on which
/// existing scripts rely. Do not replace them with the engine's functions.
/// </summary>
static class VectorMaths
{
    public const float Epsilon = 1e-5f;
    public const float DivisionGuard = 1e-6f;
    public const float ToDegrees = 57.295776f;
    public const float ToRadians = 0.017453292f;
    const float NearlyParallel = 0.99999f;
    const float EqualSquareDistance = 9.9999994e-11f;

    public static bool Same(Vector3 a, Vector3 b) => (a - b).sqrMagnitude < EqualSquareDistance;

    /// <summary>Clamps a blend weight to the range from 0 to 1. Values only slightly above 0 become 0.</summary>
    public static float Clamp(float t) =>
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

    public static Vector3 ClampMagnitude(Vector3 v, float most) => v.sqrMagnitude > most * most ? v / v.magnitude * most : v;

    public static Vector3 Lerp(Vector3 a, Vector3 b, float t) => a * (1f - t) + b * t;

    public static Vector3 MoveTowards(Vector3 current, Vector3 target, float most)
    {
        Vector3 way = target - current;
        if (way.sqrMagnitude <= most * most)
            return target;
        float length = way.magnitude;
        return length > Epsilon ? current + way / length * most : current;
    }

    /// <summary>Returns a unit vector at a right angle to the given vector.</summary>
    public static Vector3 Orthonormal(Vector3 v)
    {
        const float HalfRoot = 0.70710677f;
        if (MathF.Abs(v.z) > HalfRoot)
        {
            float k = 1f / MathF.Sqrt(v.y * v.y + v.z * v.z);
            return new(0f, -v.z * k, v.y * k);
        }
        // A short vector can also point along z.
        float square = v.x * v.x + v.y * v.y;
        if (square == 0f)
            return Vector3.right;
        float scale = 1f / MathF.Sqrt(square);
        return new(-v.y * scale, v.x * scale, 0f);
    }

    public static Vector3 Project(Vector3 v, Vector3 normal)
    {
        Vector3 scaled = normal * Vector3.Dot(v, normal);
        float square = normal.sqrMagnitude;
        return square > DivisionGuard ? scaled / square : scaled;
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
            return Lerp(a, b, Clamp(t));
        float cosine = Vector3.Dot(a, b) / (lengthA * lengthB);
        if (cosine > NearlyParallel)
            return Lerp(a, b, Clamp(t));
        Vector3 direction = a / lengthA;
        Vector3 turned =
            cosine < -NearlyParallel
                ? Turn(direction, Orthonormal(direction), t * MathF.PI)
                : Turn(direction, NormalizedOrZero(Vector3.Cross(direction, b / lengthB)), MathF.Acos(cosine) * t);
        return turned * (lengthA * (1f - t) + lengthB * t);
    }

    public static Vector3 RotateTowards(Vector3 current, Vector3 target, float mostRadians, float mostLength)
    {
        float length = current.magnitude,
            wanted = target.magnitude;
        if (length <= Epsilon || wanted <= Epsilon)
            return MoveTowards(current, target, mostLength);
        Vector3 direction = current / length,
            goal = target / wanted;
        float cosine = Vector3.Dot(direction, goal);
        if (cosine > NearlyParallel)
            return MoveTowards(current, target, mostLength);
        Vector3 turned =
            cosine < -NearlyParallel
                ? Turn(direction, Orthonormal(direction), MathF.Min(MathF.PI, mostRadians))
                : Turn(direction, NormalizedOrZero(Vector3.Cross(direction, goal)), MathF.Min(MathF.Acos(cosine), mostRadians));
        float change = wanted - length;
        return turned * (MathF.Abs(change) <= mostLength ? wanted : length + MathF.CopySign(mostLength, change));
    }

    /// <summary>Rotates a vector around a unit axis.</summary>
    static Vector3 Turn(Vector3 v, Vector3 axis, float radians)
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
        float mostSpeed,
        float seconds
    )
    {
        smoothTime = MathF.Max(smoothTime, 0.0001f);
        float omega = 2f / smoothTime;
        float x = omega * seconds;
        float decay = 1f / (1f + x + 0.48f * x * x + 0.235f * x * x * x);
        Vector3 change = ClampMagnitude(current - target, mostSpeed * smoothTime);
        Vector3 goal = current - change;
        Vector3 temp = (velocity + change * omega) * seconds;
        velocity = (velocity - temp * omega) * decay;
        Vector3 result = goal + (change + temp) * decay;
        if (Vector3.Dot(target - current, result - target) > 0f)
        {
            velocity = default;
            return target;
        }
        return result;
    }

    /// <summary>Returns the angle of (x, z) in radians, which is at least 0 and less than 2π.</summary>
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
