using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Volume settings of light shafts that extend from bright areas of the frame away from the sun.</summary>
[ScriptApi]
public sealed class LightShaftBloom : NBRPVolumeData
{
    public BoolParameter EnableParameter = new(false);
    public ClampedFloatParameter BloomScale = new(1f, 0f, 10f);
    public ClampedFloatParameter BloomMaxBrightness = new(1f, 0f, 2f);
    public ClampedFloatParameter BloomThreshold = new(1f, 0f, 4f);

    /// <summary>The number of samples in each of the three blur iterations.</summary>
    public ClampedIntParameter BloomBlurNumberInOnePass = new(12, 6, 18);

    /// <summary>The length of the first blur iteration towards the sun. The length increases with each iteration.</summary>
    public ClampedFloatParameter BloomBlurStep = new(0.1f, 0f, 1f);
    public ColorParameter BloomTint = new(Color.white);

    public override bool IsActive() => EnableParameter.blendFactor > 0f;

    public override bool IsTileCompatible() => false;
}
