using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Volume settings for the exposure, contrast, color filter, hue and saturation of the frame.</summary>
[ScriptApi]
public sealed class ColorAdjustments : NBRPVolumeData
{
    /// <summary>The exposure in stops: 1 doubles the brightness.</summary>
    public FloatParameter postExposure = new(0f);
    public ClampedFloatParameter contrast = new(0f, -100f, 100f);
    public ColorParameter colorFilter = new(Color.white, hdr: true);
    public ClampedFloatParameter hueShift = new(0f, -180f, 180f);
    public ClampedFloatParameter saturation = new(0f, -100f, 100f);

    public override bool IsActive() =>
        postExposure.value != 0f
        || contrast.value != 0f
        || colorFilter.value != Color.white
        || hueShift.value != 0f
        || saturation.value != 0f;

    public override bool IsTileCompatible() => true;
}
