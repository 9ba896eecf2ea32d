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

/// <summary>A source of light that shines along its object's +z, or from its place all around.</summary>
[ScriptApi]
public sealed class Light : Component
{
    /// <summary>Flames, and what else flickers, are at their brightest more often than this.</summary>
    const double FlickerSeconds = 1.0;

    static readonly List<Light> running = [];

    // The greatest brightness in the time that runs, and in the one before.
    float brightest;
    float brightestBefore;
    double since;

    public LightType type = LightType.Point;

    /// <summary>As on a colour picker; the light itself is computed in linear values.</summary>
    public Color color = Color.white;
    public float intensity = 1f;

    /// <summary>Where a spot or point light ends.</summary>
    public float range = 10f;

    /// <summary>The whole angle of a spot light's cone in degrees.</summary>
    public float spotAngle = 30f;

    /// <summary>The angle within which a spot light has its full strength.</summary>
    public float innerSpotAngle = 21.8f;

    public LightShadows shadows;
    public float shadowStrength = 1f;

    /// <summary>How far casters are moved away from the light, in texels of the shadow map.</summary>
    public float shadowBias = 0.05f;

    /// <summary>How far casters are drawn in along their normals, in texels of the shadow map.</summary>
    public float shadowNormalBias = 0.4f;
    public float shadowNearPlane = 0.2f;

    /// <summary>The side of the light's shadow tile where it does not follow the pipeline's settings.</summary>
    public int shadowResolution = 1024;

    /// <summary>The renderers that cast shadows in this light, where the pipeline tests for that.</summary>
    public uint renderingLayerMask = 1;

    /// <summary>A picture that the light throws: flat for spot and directional lights, a cube for point lights.</summary>
    public Texture? cookie;
    public LightBakingOutput bakingOutput = new();

    /// <summary>The running lights in the order in which they were enabled.</summary>
    internal static List<Light> Running => running;

    /// <summary>Colour times intensity in linear values: what shaders get.</summary>
    public Color finalColor => color.linear * intensity;

    /// <summary>The most light that the lamp has given of late: otherwise those that flicker would take each other's places.</summary>
    internal float Brightness { get; private set; }

    public override void OnEnable() => running.Add(this);

    public override void OnDisable() => running.Remove(this);

    /// <summary>Brings <see cref="Brightness"/> up to date.</summary>
    internal void Measure(Color linear)
    {
        if (Time.unscaledTime - since > FlickerSeconds)
            (brightest, brightestBefore, since) = (0f, brightest, Time.unscaledTime);
        brightest = MathF.Max(brightest, MathF.Max(GradingMath.Luminance((Vector4)linear), 1e-6f));
        Brightness = MathF.Max(brightest, brightestBefore);
    }
}
