namespace Engine.Rendering;

[ScriptApi]
public class BoolParameter(bool value, bool overrideState = false) : VolumeParameter<bool>(value, overrideState)
{
    float? blended;

    /// <summary>How much of it is on: whatever a volume switches comes and goes with the weight of the volume, and not at once.</summary>
    [NoVAzaviz]
    public float share => blended ?? (value ? 1f : 0f);

    internal override void CopyValue(VolumeParameter from)
    {
        base.CopyValue(from);
        blended = null;
    }

    internal override void BlendTowards(VolumeParameter target, float weight)
    {
        float to = ((BoolParameter)target).value ? 1f : 0f;
        blended = share + (to - share) * weight;
        base.BlendTowards(target, weight);
    }

    internal override int GetValueHash() => share.GetHashCode();
}

/// <summary>
/// A number of kinds, sizes, steps or the like. It has no middle between two values: on the way there the picture would jump with each step,
/// and textures of that size would be made anew.
/// </summary>
[ScriptApi]
public class IntParameter(int value, bool overrideState = false) : VolumeParameter<int>(value, overrideState);

[ScriptApi]
public class MinIntParameter(int value, int min, bool overrideState = false) : IntParameter(value, overrideState)
{
    public readonly int min = min;

    protected override int Restrict(int value) => Math.Max(value, min);
}

[ScriptApi]
public class ClampedIntParameter(int value, int min, int max, bool overrideState = false) : IntParameter(value, overrideState)
{
    public readonly int min = min;
    public readonly int max = max;

    protected override int Restrict(int value) => Math.Clamp(value, min, max);
}

[ScriptApi]
public class FloatParameter(float value, bool overrideState = false) : VolumeParameter<float>(value, overrideState)
{
    protected override float Blend(float from, float to, float weight) => from + (to - from) * weight;
}

[ScriptApi]
public class MinFloatParameter(float value, float min, bool overrideState = false) : FloatParameter(value, overrideState)
{
    public readonly float min = min;

    protected override float Restrict(float value) => MathF.Max(value, min);
}

[ScriptApi]
public class ClampedFloatParameter(float value, float min, float max, bool overrideState = false)
    : FloatParameter(value, overrideState)
{
    public readonly float min = min;
    public readonly float max = max;

    protected override float Restrict(float value) => Math.Clamp(value, min, max);
}
