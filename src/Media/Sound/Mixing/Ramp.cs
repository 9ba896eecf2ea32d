namespace Engine.Sound;

/// <summary>A gain that gets to where it is wanted over some time, and never so quickly that one hears a click.</summary>
struct Ramp(float value)
{
    float start = value;

    /// <summary>How much of the way is done, from 0 to 1, and what a block adds to that.</summary>
    float done = 1f;
    float step;
    AkCurveInterpolation curve;

    /// <summary>At the end of the last block.</summary>
    public float Value { get; private set; } = value;

    public float Target { get; private set; } = value;

    /// <summary>Silent, and to stay so.</summary>
    public readonly bool IsOff => Value == 0f && Target == 0f;

    /// <summary>What is on its way there already does not take longer because it is told so again.</summary>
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

    /// <summary>Moves on by a block.</summary>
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
