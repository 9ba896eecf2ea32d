namespace Engine;

/// <summary>Mathematical functions with single precision.</summary>
[ScriptApi]
public static class Mathf
{
    public const float PI = MathF.PI;
    public const float Deg2Rad = MathF.PI / 180f;
    public const float Rad2Deg = 180f / MathF.PI;

    /// <summary>
    /// Returns whether two values differ by less than a millionth of the larger magnitude. Near zero, they may differ by less
    /// than eight times the smallest positive float.
    /// </summary>
    public static bool Approximately(float a, float b) =>
        MathF.Abs(b - a) < MathF.Max(1e-6f * MathF.Max(MathF.Abs(a), MathF.Abs(b)), float.Epsilon * 8f);

    public static float Clamp01(float value) =>
        value < 0f ? 0f
        : value > 1f ? 1f
        : value;

    public static float Lerp(float a, float b, float t) => a + (b - a) * Clamp01(t);

    public static float LerpUnclamped(float a, float b, float t) => a + (b - a) * t;

    /// <summary>
    /// Returns the position of <paramref name="value"/> between a and b as a fraction from 0 to 1. Returns 0 if a and b are
    /// equal.
    /// </summary>
    public static float InverseLerp(float a, float b, float value) => a == b ? 0f : Clamp01((value - a) / (b - a));

    /// <summary>Moves a value toward the target by at most <paramref name="maxDelta"/>, without overshooting.</summary>
    public static float MoveTowards(float current, float target, float maxDelta) =>
        MathF.Abs(target - current) <= maxDelta ? target : current + MathF.Sign(target - current) * maxDelta;

    /// <summary>Returns the value wrapped to the range from 0 to below the length.</summary>
    public static float Repeat(float value, float length) => Math.Clamp(value - MathF.Floor(value / length) * length, 0f, length);

    /// <summary>Returns the shortest signed difference between two angles in degrees, greater than -180 and up to 180.</summary>
    public static float DeltaAngle(float current, float target)
    {
        float delta = Repeat(target - current, 360f);
        return delta > 180f ? delta - 360f : delta;
    }

    public static float LerpAngle(float a, float b, float t) => a + DeltaAngle(a, b) * Clamp01(t);

    /// <summary>
    /// Moves a value smoothly toward the target, like a critically damped spring. The caller must store the velocity between
    /// the calls. A negative <paramref name="deltaTime"/> stands for the duration of the frame.
    /// </summary>
    public static float SmoothDamp(
        float current,
        float target,
        ref float velocity,
        float smoothTime,
        float maxSpeed = float.PositiveInfinity,
        float deltaTime = -1f
    )
    {
        var (omega, decay) = GetSpringParameters(ref smoothTime, ref deltaTime);
        if (deltaTime == 0f)
            return current;
        float maxChange = maxSpeed * smoothTime;
        float change = Math.Clamp(current - target, -maxChange, maxChange);
        float goal = current - change;
        float temp = (velocity + omega * change) * deltaTime;
        velocity = (velocity - omega * temp) * decay;
        float result = goal + (change + temp) * decay;
        if (target - current > 0f == result > target)
        {
            result = target;
            velocity = 0f;
        }
        return result;
    }

    /// <summary>
    /// Returns the angular frequency of a critically damped spring and its decay during the time step. A negative time step
    /// stands for the duration of the frame.
    /// </summary>
    internal static (float Omega, float Decay) GetSpringParameters(ref float smoothTime, ref float deltaTime)
    {
        if (deltaTime < 0f)
            deltaTime = Time.deltaTime;
        smoothTime = MathF.Max(0.0001f, smoothTime);
        float omega = 2f / smoothTime;
        float x = omega * deltaTime;
        return (omega, 1f / (1f + x + 0.48f * x * x + 0.235f * x * x * x));
    }

    public static int NextPowerOfTwo(int value) =>
        value <= 1 ? 1 : (int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)value);

    public static int ClosestPowerOfTwo(int value)
    {
        int next = NextPowerOfTwo(value);
        int previous = next >> 1;
        return value - previous < next - value ? Math.Max(previous, 1) : next;
    }

    public static bool IsPowerOfTwo(int value) => value > 0 && (value & (value - 1)) == 0;

    /// <summary>
    /// Converts a float to an integer. Values outside the range of an integer, including infinities and NaN, become the smallest
    /// integer.
    /// </summary>
    public static int ToInt(float value) => value is >= int.MinValue and < 2147483648f ? (int)value : int.MinValue;

    public static float GammaToLinear(float value) =>
        value <= 0.04045f ? value / 12.92f
        : value < 1f ? MathF.Pow((value + 0.055f) / 1.055f, 2.4f)
        : MathF.Pow(value, 2.2f);

    public static float LinearToGamma(float value) =>
        value <= 0f ? 0f
        : value <= 0.0031308f ? 12.92f * value
        : value < 1f ? 1.055f * MathF.Pow(value, 1f / 2.4f) - 0.055f
        : MathF.Pow(value, 1f / 2.2f);
}
