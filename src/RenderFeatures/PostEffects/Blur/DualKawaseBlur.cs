using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Blurs the finished picture widely, as behind a menu.</summary>
[ScriptApi]
public sealed class DualKawaseBlur : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);

    /// <summary>How often the picture is halved.</summary>
    public ClampedIntParameter blurPasses = new(2, 1, 6, true);
    public ClampedFloatParameter blurRadius = new(3f, 1f, 10f, true);

    public override bool IsActive() => Enable.share > 0f;

    public override bool IsTileCompatible() => false;
}
