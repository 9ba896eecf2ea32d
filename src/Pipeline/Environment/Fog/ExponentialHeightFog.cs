using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Settings of exponential height fog with two layers, and of volumetric fog near the camera. Lengths are in meters. The density
/// of a layer is the fraction of light that is lost over 10 meters at the layer's height. The falloff specifies how fast the
/// density decreases with the height: with 1, it halves every 10 meters.
/// </summary>
[ScriptApi]
public sealed class ExponentialHeightFog : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);

    public ClampedFloatParameter FogIntensity = new(0.02f, 0f, 0.05f);
    public ClampedFloatParameter FogHeight = new(0f, -2000f, 2000f);
    public ClampedFloatParameter FogHeightFallOff = new(0.2f, 0.001f, 2f);

    /// <summary>The emitted light of the fog, in addition to the light of the sky.</summary>
    public ColorParameter FogInscatteringColor = new(Color.black);

    /// <summary>
    /// The fraction of the sky's light that the fog reflects, while there is an active <see cref="SkyAtmosphere"/>.
    /// </summary>
    public ClampedFloatParameter SkyAtmophereContribution = new(1f, 0f, 1f);

    /// <summary>The maximum opacity of the two layers. It does not limit the <see cref="VolumetricFog"/>.</summary>
    public ClampedFloatParameter FogMaxOpacity = new(1f, 0f, 1f);
    public ClampedFloatParameter StartDistance = new(0f, 0f, 500f);

    /// <summary>
    /// The distance beyond which objects are not covered by the two layers, only by <see cref="VolumetricFog"/>. 0 disables the
    /// limit.
    /// </summary>
    public ReachParameter FogCutOffDistance = new(0f, 500f, 9000f);

    // The second layer. Its height is relative to that of the first layer.
    public ClampedFloatParameter SecFogIntensity = new(0f, 0f, 0.05f);
    public ClampedFloatParameter SecFogHeight = new(0f, -2000f, 2000f);
    public ClampedFloatParameter SecFogHeightFallOff = new(0.2f, 0.001f, 2f);

    // The glow around the sun.
    public ClampedFloatParameter DirectionalInscatteringExponent = new(4f, 2f, 64f);
    public ClampedFloatParameter DirectionalInscatteringStartDistance = new(100f, 0f, 10000f);
    public ColorParameter DirectionalInscatteringColor = new(Color.black);

    /// <summary>
    /// Whether the fog near the camera is calculated volumetrically, with light and shadows of the sun, the other lights and the
    /// sky.
    /// </summary>
    public BoolParameter VolumetricFog = new(false);

    /// <summary>The anisotropy of the scattering. Positive values scatter light forward, negative values backward.</summary>
    public ClampedFloatParameter ScatteringDistribution = new(0.2f, -0.9f, 0.9f);
    public ColorParameter Albedo = new(Color.white);
    public ColorParameter Emissive = new(Color.black);
    public ClampedFloatParameter ExtinctionScale = new(1f, 0.1f, 10f);

    /// <summary>The range of the volumetric fog from the camera.</summary>
    public ClampedFloatParameter ViewDistance = new(60f, 10f, 200f);

    /// <summary>The influence of the sky's light on the volumetric fog. 10 is the physically correct value.</summary>
    public ClampedFloatParameter SkyLightVolumetricScatteringIntensity = new(10f, 0.25f, 20f);

    /// <summary>
    /// Whether the volumetric fog uses the sun and sky colors of the height fog instead of the light of the scene. Requires an
    /// active <see cref="SkyAtmosphere"/> and a directional main light.
    /// </summary>
    public BoolParameter OverrideLightColorsWithFogInscatteringColors = new(false);

    public override bool IsActive() => Enable.blendFactor > 0f && (FogIntensity.value > 0f || SecFogIntensity.value > 0f);
}

/// <summary>
/// A distance parameter whose value 0 means infinity. When volumes are blended with an infinite value, the distance decreases
/// gradually from infinity.
/// </summary>
[ScriptApi]
public sealed class ReachParameter(float value, float min, float max, bool overrideState = false)
    : ClampedFloatParameter(value, min, max, overrideState)
{
    protected override float Blend(float from, float to, float weight)
    {
        if (from > 0f && to > 0f)
            return base.Blend(from, to, weight);
        float fraction = from > 0f ? 1f - weight : weight;
        return fraction > 0f ? (from + to) / fraction : 0f;
    }
}
