using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Volume settings of a wide blur of the finished frame, for example behind a menu.</summary>
[ScriptApi]
public sealed class DualKawaseBlur : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);

    /// <summary>The number of times that the frame is downsampled to half its size.</summary>
    public ClampedIntParameter blurPasses = new(2, 1, 6, true);
    public ClampedFloatParameter blurRadius = new(3f, 1f, 10f, true);

    public override bool IsActive() => Enable.blendFactor > 0f;

    public override bool IsTileCompatible() => false;
}
