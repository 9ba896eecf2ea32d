namespace Engine.Rendering;

[ScriptApi]
public class BoolParameter(bool value, bool overrideState = false) : VolumeParameter<bool>(value, overrideState)
{
    float? interpolatedFactor;

    /// <summary>Gets the blended value from 0 to 1. Effects can use it to fade in and out with the weight of a volume.</summary>
    [NoVAzaviz]
    public float blendFactor => interpolatedFactor ?? (value ? 1f : 0f);

    internal override void CopyValue(VolumeParameter from)
    {
        base.CopyValue(from);
        interpolatedFactor = null;
    }

    internal override void BlendTowards(VolumeParameter target, float weight)
    {
        float targetFactor = ((BoolParameter)target).value ? 1f : 0f;
        interpolatedFactor = blendFactor + (targetFactor - blendFactor) * weight;
        base.BlendTowards(target, weight);
    }

    internal override int GetValueHash() => blendFactor.GetHashCode();
}

/// <summary>
/// An integer setting, such as a mode, size or number of steps. It is not interpolated, because intermediate values would cause
/// visible jumps and reallocation of textures.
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
