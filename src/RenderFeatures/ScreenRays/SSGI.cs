using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Volume settings of screen-space global illumination, the indirect light from lit surfaces in the frame.</summary>
[ScriptApi]
public sealed class SSGI : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);
    public ClampedFloatParameter DenoiseKernalSize = new(0.88f, 0.01f, 1f, true);
    public ClampedFloatParameter Intensity = new(1f, 0.5f, 10f, true);

    /// <summary>
    /// The maximum deviation of the history of a pixel from its neighbors, as a multiple of their standard deviation.
    /// </summary>
    public ClampedFloatParameter TemporaryFilterClipBoxTolerance = new(14.7f, 0.1f, 20f, true);

    /// <summary>The weight of the history while nothing moves.</summary>
    public ClampedFloatParameter TemporaryFilterHistoryWeight = new(0.8f, 0.01f, 1f, true);
    public ClampedFloatParameter TemporaryFilterPixelMotionSpeedMultier = new(152.1f, 10f, 200f, true);

    public override bool IsActive() => Enable.blendFactor > 0f;
}
