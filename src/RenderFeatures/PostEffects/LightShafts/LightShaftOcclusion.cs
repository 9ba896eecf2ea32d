using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum ShaftQuality
{
    Mid = 0,
    Low = 1,
}

[ScriptApi]
public sealed class ShaftOcclusionTypeParameter(ShaftQuality value, bool overrideState = false)
    : VolumeParameter<ShaftQuality>(value, overrideState);

/// <summary>Volume settings of shadows in the fog that extend from dark objects away from the sun.</summary>
[ScriptApi]
public sealed class LightShaftOcclusion : NBRPVolumeData
{
    public BoolParameter Enable = new(false);
    public ShaftOcclusionTypeParameter OcclusionResution = new(ShaftQuality.Mid, true);

    /// <summary>The remaining light in the darkest shadow.</summary>
    public ClampedFloatParameter OcclusionMaskDarkness = new(0f, 0f, 1f);
    public ClampedFloatParameter OCclusionDistanceDark = new(1f, 0f, 1f);

    /// <summary>
    /// Whether objects below <see cref="OcclusionHeightRange"/> cast these shadows, instead of objects near the camera.
    /// </summary>
    public BoolParameter UseHeight = new(false, true);
    public ClampedFloatParameter OcclusionHeightRange = new(0f, 0f, 1000f);

    /// <summary>The distance within which objects cast shadows, as a fraction of the far clip plane distance.</summary>
    public ClampedFloatParameter OcclusionDepthRange = new(0.01f, 0.001f, 1f);
    public ClampedIntParameter BloomBlurNumberInOnePass = new(12, 6, 18);
    public ClampedFloatParameter BloomBlurStep = new(0.1f, 0f, 1f);
    public BoolParameter UseMainLightDirection = new(true, true);

    /// <summary>The direction to the light if the main light is not used.</summary>
    public Vector3Parameter FakelightDirection = new(Vector3.one, true);

    public override bool IsActive() => Enable.blendFactor > 0f;

    public override bool IsTileCompatible() => false;
}
