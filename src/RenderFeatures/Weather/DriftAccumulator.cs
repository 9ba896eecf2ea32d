using Engine;

namespace NimbraRenderer;

/// <summary>
/// Accumulates a movement whose speed can change. It advances at most once per frame, regardless of the number of cameras, and
/// only in frames in which <see cref="Advance"/> is called.
/// </summary>
struct DriftAccumulator
{
    /// <summary>
    /// The maximum value, after which the movement restarts at the negative maximum. It is a multiple of pi, so that periodic
    /// movements continue without a visible jump.
    /// </summary>
    const float kTimeRange = 3141.5928f;

    int frame;

    public float Value { get; private set; }

    public float Advance(float speed)
    {
        if (frame == Time.frameCount)
            return Value;
        frame = Time.frameCount;
        Value += Time.deltaTime * speed;
        if (Value > kTimeRange)
            Value = -kTimeRange;
        return Value;
    }
}
