using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Volume settings of ambient occlusion, which darkens corners and creases.</summary>
[ScriptApi]
public sealed class GTAO : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);
    public ClampedFloatParameter Intensity = new(0.5f, 0f, 3f);

    /// <summary>The contrast of the occlusion. Higher values darken partly occluded areas more.</summary>
    public ClampedFloatParameter Power = new(0.2f, 0.01f, 1f);

    /// <summary>
    /// The distance from the camera at which ambient occlusion ends. It fades out over the last <see cref="FadeRadius"/> meters.
    /// </summary>
    public ClampedFloatParameter FadeDistance = new(500f, 0f, 2000f);
    public ClampedFloatParameter FadeRadius = new(80f, 0f, 200f);

    public override bool IsActive() => Intensity.value > 0f && Enable.blendFactor > 0f;

    public override bool IsTileCompatible() => false;
}
