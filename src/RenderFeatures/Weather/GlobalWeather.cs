using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Volume settings of distance fog, height fog and moving cloud shadows.</summary>
[ScriptApi]
public sealed class GlobalWeather : NBRPVolumeData
{
    public BoolParameter m_IsActive = new(false, true);

    /// <summary>The exponent of the sun's glow in the fog. Higher values make the glow narrower.</summary>
    public ClampedFloatParameter m_SunExponent = new(1f, 1f, 8f, true);

    // Cloud shadows: two layers of the same texture with different scales and speeds.
    public TextureParameter m_NoiseMap = new(null);
    public BoolParameter m_CloudShadow = new(false);
    public ClampedFloatParameter m_NoiseScale0 = new(0.01f, 0.001f, 0.01f, true);
    public ClampedFloatParameter m_NoiseSpeed0 = new(0.01f, 0.001f, 0.1f, true);
    public ClampedFloatParameter m_NoiseScale1 = new(0.01f, 0.001f, 0.01f, true);
    public ClampedFloatParameter m_NoiseSpeed1 = new(0.01f, 0.001f, 0.1f, true);
    public ClampedFloatParameter m_NoiseSoftness = new(0.5f, 0.01f, 1f, true);
    public ClampedFloatParameter m_NoiseOpacity = new(0.5f, 0f, 1f, true);
    public ClampedFloatParameter m_NoiseCover = new(0.5f, 0f, 1f, true);

    public BoolParameter m_HeightFog = new(false, true);
    public ColorParameter m_FogColor = new(Color.white, true);
    public ClampedFloatParameter m_FogHeightStart = new(0f, -1000f, 1000f, true);
    public ClampedFloatParameter m_FogHeightRange = new(1f, 1f, 100f, true);
    public BoolParameter m_DepthFog = new(true, true);
    public ClampedFloatParameter m_FogDepthStart = new(150f, 1f, 300f, true);
    public ClampedFloatParameter m_FogDepthRange = new(50f, 10f, 1000f, true);

    public override bool IsActive() => m_IsActive.blendFactor > 0f;

    public override bool IsTileCompatible() => true;
}
