using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum SSRQuality
{
    Full = 0,
    Half = 1,
}

[ScriptApi]
public sealed class SSRQualityParameter(SSRQuality value, bool overrideState = false)
    : VolumeParameter<SSRQuality>(value, overrideState);

/// <summary>Smooth surfaces mirror what else is in the picture.</summary>
[ScriptApi]
public sealed class SSR : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);
    public SSRQualityParameter ResolveQuality = new(SSRQuality.Full, true);

    /// <summary>How far from the surface things are mirrored; on the way there they fade.</summary>
    public ClampedFloatParameter FadeDistance = new(15f, 0.1f, 100f, true);
    public ClampedFloatParameter Intensity = new(1f, 0.5f, 10f, true);

    /// <summary>By how many times the spread of its neighbours the past of a pixel may differ from them.</summary>
    public ClampedFloatParameter TemporaryFilterClipBoxTolerance = new(9f, 0.1f, 20f, true);

    /// <summary>How much the past counts, while nothing moves.</summary>
    public ClampedFloatParameter TemporaryFilterHistoryWeight = new(0.98f, 0.01f, 1f, true);
    public ClampedFloatParameter TemporaryFilterPixelMotionSpeedMultier = new(90f, 10f, 200f, true);

    public override bool IsActive() => Enable.share > 0f;
}
