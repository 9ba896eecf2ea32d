namespace Engine.Sound;

/// <summary>
/// A volume that changes gradually to a target value. Each change takes at least one block, which avoids clicks.
/// </summary>
struct Ramp(float value)
{
    float startValue = value;

    /// <summary>The progress of the change from 0 to 1, and its increase per block.</summary>
    float progress = 1f;
    float step;
    AkCurveInterpolation curve;

    /// <summary>Gets the value at the end of the last block.</summary>
    public float Value { get; private set; } = value;

    public float Target { get; private set; } = value;

    /// <summary>Gets whether the volume is 0 and does not change.</summary>
    public readonly bool IsSilent => Value == 0f && Target == 0f;

    /// <summary>Starts a change to a new target. If the same change is already in progress, it is not slowed down.</summary>
    public void SetTarget(
        float target,
        float seconds = 0f,
        AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear
    )
    {
        float newStep = Mixer.BlockFrames / Math.Max(seconds * Mixer.Rate, Mixer.BlockFrames);
        if (target == Target && 1f - progress <= step / newStep)
            return;
        (startValue, Target, progress, step, this.curve) = (Value, target, 0f, newStep, curve);
    }

    /// <summary>Advances the change by one block and returns the new value.</summary>
    public float Advance()
    {
        progress = Math.Min(progress + step, 1f);
        return Value = progress < 1f ? startValue + (Target - startValue) * ApplyCurve(progress) : Target;
    }

    readonly float ApplyCurve(float fraction) =>
        curve switch
        {
            AkCurveInterpolation.AkCurveInterpolation_SlowStart => fraction * fraction,
            AkCurveInterpolation.AkCurveInterpolation_SlowEnd => fraction * (2f - fraction),
            AkCurveInterpolation.AkCurveInterpolation_SlowStartAndEnd => fraction * fraction * (3f - 2f * fraction),
            _ => fraction,
        };
}
