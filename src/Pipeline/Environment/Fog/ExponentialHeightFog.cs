using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Two layers of fog that are thicker further down, and the light that shows in the fog near the eye. Lengths are in metres. A layer's
/// density is the share of light that is lost on 10 metres at its height, and its falloff tells how fast it thins out above: at 1 it halves
/// every 10 metres.
/// </summary>
[ScriptApi]
public sealed class ExponentialHeightFog : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);

    public ClampedFloatParameter FogIntensity = new(0.02f, 0f, 0.05f);
    public ClampedFloatParameter FogHeight = new(0f, -2000f, 2000f);
    public ClampedFloatParameter FogHeightFallOff = new(0.2f, 0.001f, 2f);

    /// <summary>The fog's own light, in addition to that of the sky.</summary>
    public ColorParameter FogInscatteringColor = new(Color.black);

    /// <summary>How much of the sky's light the fog shows, while there is a <see cref="SkyAtmosphere"/>.</summary>
    public ClampedFloatParameter SkyAtmophereContribution = new(1f, 0f, 1f);

    /// <summary>How much the layers hide at most. <see cref="VolumetricFog"/> is not limited by it.</summary>
    public ClampedFloatParameter FogMaxOpacity = new(1f, 0f, 1f);
    public ClampedFloatParameter StartDistance = new(0f, 0f, 500f);

    /// <summary>What is farther away shows no fog but the <see cref="VolumetricFog"/> before it. 0: there is no such distance.</summary>
    public ReachParameter FogCutOffDistance = new(0f, 500f, 9000f);

    // The second layer; its height counts from that of the first one.
    public ClampedFloatParameter SecFogIntensity = new(0f, 0f, 0.05f);
    public ClampedFloatParameter SecFogHeight = new(0f, -2000f, 2000f);
    public ClampedFloatParameter SecFogHeightFallOff = new(0.2f, 0.001f, 2f);

    // The glow around the sun.
    public ClampedFloatParameter DirectionalInscatteringExponent = new(4f, 2f, 64f);
    public ClampedFloatParameter DirectionalInscatteringStartDistance = new(100f, 0f, 10000f);
    public ColorParameter DirectionalInscatteringColor = new(Color.black);

    /// <summary>The fog near the eye is lit place by place, by the sun, the lamps and the sky, and has shadows in it.</summary>
    public BoolParameter VolumetricFog = new(false);

    /// <summary>Above 0, light goes on forwards rather than back.</summary>
    public ClampedFloatParameter ScatteringDistribution = new(0.2f, -0.9f, 0.9f);
    public ColorParameter Albedo = new(Color.white);
    public ColorParameter Emissive = new(Color.black);
    public ClampedFloatParameter ExtinctionScale = new(1f, 0.1f, 10f);

    /// <summary>How far from the eye that reaches.</summary>
    public ClampedFloatParameter ViewDistance = new(60f, 10f, 200f);

    /// <summary>How bright the sky makes the fog; 10 is as bright as it is.</summary>
    public ClampedFloatParameter SkyLightVolumetricScatteringIntensity = new(10f, 0.25f, 20f);

    /// <summary>The lit fog has the colours of the fog behind it in the place of those of the lights.</summary>
    public BoolParameter OverrideLightColorsWithFogInscatteringColors = new(false);

    public override bool IsActive() => Enable.share > 0f && (FogIntensity.value > 0f || SecFogIntensity.value > 0f);
}

/// <summary>A distance of which 0 stands for an endless one. On the way from there volumes let it come nearer.</summary>
[ScriptApi]
public sealed class ReachParameter(float value, float min, float max, bool overrideState = false)
    : ClampedFloatParameter(value, min, max, overrideState)
{
    protected override float Blend(float from, float to, float weight)
    {
        if (from > 0f && to > 0f)
            return base.Blend(from, to, weight);
        float share = from > 0f ? 1f - weight : weight;
        return share > 0f ? (from + to) / share : 0f;
    }
}
