using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Beams of light that run from bright places of the picture away from the sun.</summary>
[ScriptApi]
public sealed class LightShaftBloom : NBRPVolumeData
{
    public BoolParameter EnableParameter = new(false);
    public ClampedFloatParameter BloomScale = new(1f, 0f, 10f);
    public ClampedFloatParameter BloomMaxBrightness = new(1f, 0f, 2f);
    public ClampedFloatParameter BloomThreshold = new(1f, 0f, 4f);

    /// <summary>How often each of three rounds reads the picture.</summary>
    public ClampedIntParameter BloomBlurNumberInOnePass = new(12, 6, 18);

    /// <summary>How far the first round reaches towards the sun; each of the others reaches farther.</summary>
    public ClampedFloatParameter BloomBlurStep = new(0.1f, 0f, 1f);
    public ColorParameter BloomTint = new(Color.white);

    public override bool IsActive() => EnableParameter.share > 0f;

    public override bool IsTileCompatible() => false;
}
