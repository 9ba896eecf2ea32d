using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Lit surfaces of the picture light those around them.</summary>
[ScriptApi]
public sealed class SSGI : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);
    public ClampedFloatParameter DenoiseKernalSize = new(0.88f, 0.01f, 1f, true);
    public ClampedFloatParameter Intensity = new(1f, 0.5f, 10f, true);

    /// <summary>By how many times the spread of its neighbours the past of a pixel may differ from them.</summary>
    public ClampedFloatParameter TemporaryFilterClipBoxTolerance = new(14.7f, 0.1f, 20f, true);

    /// <summary>How much the past counts, while nothing moves.</summary>
    public ClampedFloatParameter TemporaryFilterHistoryWeight = new(0.8f, 0.01f, 1f, true);
    public ClampedFloatParameter TemporaryFilterPixelMotionSpeedMultier = new(152.1f, 10f, 200f, true);

    public override bool IsActive() => Enable.share > 0f;
}
