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

/// <summary>Volume settings of screen-space reflections on smooth surfaces.</summary>
[ScriptApi]
public sealed class SSR : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);
    public SSRQualityParameter ResolveQuality = new(SSRQuality.Full, true);

    /// <summary>
    /// The maximum distance from the surface at which objects are reflected. Reflections fade out towards this distance.
    /// </summary>
    public ClampedFloatParameter FadeDistance = new(15f, 0.1f, 100f, true);
    public ClampedFloatParameter Intensity = new(1f, 0.5f, 10f, true);

    /// <summary>
    /// The maximum deviation of the history of a pixel from its neighbors, as a multiple of their standard deviation.
    /// </summary>
    public ClampedFloatParameter TemporaryFilterClipBoxTolerance = new(9f, 0.1f, 20f, true);

    /// <summary>The weight of the history while nothing moves.</summary>
    public ClampedFloatParameter TemporaryFilterHistoryWeight = new(0.98f, 0.01f, 1f, true);
    public ClampedFloatParameter TemporaryFilterPixelMotionSpeedMultier = new(90f, 10f, 200f, true);

    public override bool IsActive() => Enable.blendFactor > 0f;
}
