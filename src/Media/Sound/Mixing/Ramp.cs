namespace Engine.Sound;

/// <summary>
/// A volume that changes gradually to a target value. Each change takes at least one block, which avoids clicks.
/// </summary>
struct Ramp(float value)
{
    float start = value;

    /// <summary>The progress of the change from 0 to 1, and its increase per block.</summary>
    float done = 1f;
    float step;
    AkCurveInterpolation curve;

    /// <summary>Gets the value at the end of the last block.</summary>
    public float Value { get; private set; } = value;

    public float Target { get; private set; } = value;

    /// <summary>Gets whether the volume is 0 and does not change.</summary>
    public readonly bool IsOff => Value == 0f && Target == 0f;

    /// <summary>Starts a change to a new target. If the same change is already in progress, it is not slowed down.</summary>
    public void To(
        float target,
        float seconds = 0f,
        AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear
    )
    {
        float wanted = Mixer.BlockFrames / Math.Max(seconds * Mixer.Rate, Mixer.BlockFrames);
        if (target == Target && 1f - done <= step / wanted)
            return;
        (start, Target, done, step, this.curve) = (Value, target, 0f, wanted, curve);
    }

    /// <summary>Advances the change by one block and returns the new value.</summary>
    public float Advance()
    {
        done = Math.Min(done + step, 1f);
        return Value = done < 1f ? start + (Target - start) * Share(done) : Target;
    }

    readonly float Share(float part) =>
        curve switch
        {
            AkCurveInterpolation.AkCurveInterpolation_SlowStart => part * part,
            AkCurveInterpolation.AkCurveInterpolation_SlowEnd => part * (2f - part),
            AkCurveInterpolation.AkCurveInterpolation_SlowStartAndEnd => part * part * (3f - 2f * part),
            _ => part,
        };
}
