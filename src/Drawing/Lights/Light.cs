using Engine.Rendering;

namespace Engine;

[ScriptApi]
public enum LightType
{
    Spot = 0,
    Directional = 1,
    Point = 2,
    Area = 3,
    Disc = 4,
}

[ScriptApi]
public enum LightShadows
{
    None = 0,
    Hard = 1,
    Soft = 2,
}

/// <summary>
/// A light source. Spot and directional lights shine along the +z axis of their object, point lights in all directions.
/// </summary>
[ScriptApi]
public sealed class Light : Component
{
    /// <summary>
    /// The length of the intervals in seconds in which the maximum brightness is measured. It is longer than the period of
    /// flickering lights.
    /// </summary>
    const double BrightnessInterval = 1.0;

    static readonly List<Light> enabledLights = [];

    // The maximum brightness in the current and in the previous interval.
    float maxBrightness;
    float previousMaxBrightness;
    double intervalStart;

    public LightType type = LightType.Point;

    /// <summary>The color in sRGB, as in a color picker. The lighting is calculated in linear color space.</summary>
    public Color color = Color.white;
    public float intensity = 1f;

    /// <summary>The maximum distance that a spot or point light reaches.</summary>
    public float range = 10f;

    /// <summary>The full angle of a spot light's cone in degrees.</summary>
    public float spotAngle = 30f;

    /// <summary>The full angle in degrees within which a spot light has its full strength.</summary>
    public float innerSpotAngle = 21.8f;

    public LightShadows shadows;
    public float shadowStrength = 1f;

    /// <summary>
    /// The distance by which shadow casters are moved away from the light, in texels of the shadow map. Only used if the light
    /// does not use the bias of the pipeline's settings.
    /// </summary>
    public float shadowBias = 0.05f;

    /// <summary>
    /// The distance by which shadow casters are shrunk along their normals, in texels of the shadow map. Only used if the light
    /// does not use the bias of the pipeline's settings, and never for point lights.
    /// </summary>
    public float shadowNormalBias = 0.4f;
    public float shadowNearPlane = 0.2f;

    /// <summary>
    /// The size of the light's shadow map tile in pixels, if the light does not use the resolution of the pipeline's settings.
    /// </summary>
    public int shadowResolution = 1024;

    /// <summary>
    /// The rendering layers whose renderers cast shadows from this light, if the pipeline tests them. The layers of the
    /// pipeline's additional light component take precedence.
    /// </summary>
    public uint renderingLayerMask = 1;

    /// <summary>The cookie texture: 2D for spot and directional lights, a cubemap for point lights.</summary>
    public Texture? cookie;
    public LightBakingOutput bakingOutput = new();

    /// <summary>Gets the enabled lights in the order in which they were enabled.</summary>
    internal static List<Light> EnabledLights => enabledLights;

    /// <summary>Gets the color multiplied by the intensity, in linear color space.</summary>
    public Color finalColor => color.linear * intensity;

    /// <summary>
    /// Gets the maximum brightness during the last one to two seconds. The current brightness would make flickering lights
    /// displace each other.
    /// </summary>
    internal float Brightness { get; private set; }

    public override void OnEnable() => enabledLights.Add(this);

    public override void OnDisable() => enabledLights.Remove(this);

    /// <summary>Updates <see cref="Brightness"/>.</summary>
    internal void UpdateBrightness(Color linear)
    {
        if (Time.unscaledTime - intervalStart > BrightnessInterval)
            (maxBrightness, previousMaxBrightness, intervalStart) = (0f, maxBrightness, Time.unscaledTime);
        maxBrightness = MathF.Max(maxBrightness, MathF.Max(GradingMath.Luminance((Vector4)linear), 1e-6f));
        Brightness = MathF.Max(maxBrightness, previousMaxBrightness);
    }
}
