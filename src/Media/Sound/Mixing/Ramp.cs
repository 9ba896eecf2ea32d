namespace Engine.Sound;

/// <summary>A gain that gets to where it is wanted over some time, and never so quickly that one hears a click.</summary>
struct Ramp(float value)
{
    float step;

    /// <summary>At the end of the last block.</summary>
    public float Value { get; private set; } = value;

    public float Target { get; private set; } = value;

    /// <summary>Silent, and to stay so.</summary>
    public readonly bool IsOff => Value == 0f && Target == 0f;

    /// <summary>What is on its way there already does not take longer because it is told so again.</summary>
    public void To(float target, float seconds = 0f)
    {
        float wanted = Math.Abs(target - Value) * Mixer.BlockFrames / Math.Max(seconds * Mixer.Rate, Mixer.BlockFrames);
        step = target == Target ? Math.Max(step, wanted) : wanted;
        Target = target;
    }

    /// <summary>Moves on by a block.</summary>
    public float Advance() => Value = Mathf.MoveTowards(Value, Target, step);
}
