using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Rain, wind, fog and cloud shadows. Without an active <see cref="SceneSetting"/>, rain and wind have no effect, and the fog
/// keeps its previous settings.
/// </summary>
[ScriptApi]
public sealed class SceneWeather : NBRPVolumeData
{
    public BoolParameter isActive = new(false, true);

    /// <summary>The wetness of all surfaces under the open sky, from 0 to 1.</summary>
    public ClampedFloatParameter precipitation = new(0f, 0f, 1f);

    /// <summary>The color of the cover on roofs and ledges, such as moss, dust or snow.</summary>
    public ColorParameter sceneObjectCoverColor = new(Color.gray);
    public ClampedFloatParameter sceneObjectCoverRoughness = new(0.1f, 0.01f, 1f);

    public FloatParameter fogHeightStart = new(0f);
    public FloatParameter fogDepthStart = new(30f);
    public ColorParameter fogColor = new(new(0.6f, 0.7f, 0.8f));
    public ClampedFloatParameter fogDepthDensity = new(0.001f, 0.001f, 0.5f);
    public ClampedFloatParameter fogHeightDensity = new(0.01f, 0.001f, 1f);
    public ColorParameter fogInscatterColor = new(Color.clear, true);
    public Vector3Parameter fogInscatterVector = new(Vector3.forward, true);
    public ClampedFloatParameter fogInscatterExponent = new(10f, 5f, 50f, true);
    public ColorParameter fogVolume0Color = new(Color.clear);
    public Vector4Parameter fogVolume0Origin = new(new(0f, 0f, 0f, 1f));
    public ColorParameter fogVolume1Color = new(Color.clear);
    public Vector4Parameter fogVolume1Origin = new(new(0f, 0f, 0f, 1f));
    public ColorParameter fogVolume2Color = new(Color.clear);
    public Vector4Parameter fogVolume2Origin = new(new(0f, 0f, 0f, 1f));
    public TextureParameter fogSkyboxTexture = new(null);

    public ClampedFloatParameter windSpeed = new(0.1f, 0.1f, 1f);

    /// <summary>The horizontal direction (x, z) in which the wind blows.</summary>
    public Vector2Parameter windDirection = new(new(0f, 1f));

    // Cloud shadows: two layers of the same texture that move at different speeds.
    public BoolParameter m_CloudShadow = new(false);
    public ClampedFloatParameter m_NoiseScale0 = new(0.01f, 0.001f, 0.01f, true);
    public ClampedFloatParameter m_NoiseSpeed0 = new(0.01f, 0.001f, 0.1f, true);
    public ClampedFloatParameter m_NoiseScale1 = new(0.01f, 0.001f, 0.01f, true);
    public ClampedFloatParameter m_NoiseSpeed1 = new(0.01f, 0.001f, 0.1f, true);
    public ClampedFloatParameter m_NoiseSoftness = new(0.5f, 0.01f, 1f, true);
    public ClampedFloatParameter m_NoiseOpacity = new(0.5f, 0f, 1f, true);
    public ClampedFloatParameter m_NoiseCover = new(0.5f, 0f, 1f, true);
    public ClampedFloatParameter m_FadeInFog = new(1f, 1f, 8f, true);
    public TextureParameter m_NoiseMap = new(null);

    public override bool IsActive() => isActive.blendFactor > 0f;

    public override bool IsTileCompatible() => true;
}
