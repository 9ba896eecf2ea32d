namespace Engine.Rendering;

/// <summary>Whether shadow masks take the place of real-time shadows everywhere or only beyond the shadow distance.</summary>
[ScriptApi]
public enum ShadowmaskMode
{
    Shadowmask = 0,
    DistanceShadowmask = 1,
}

/// <summary>
/// The light that comes from no particular object: the sky's and what it reflects. One set for the whole picture, which
/// stays as it is until somebody writes it.
/// </summary>
[ScriptApi]
public static class SceneLighting
{
    static Color sky = DefaultSky;
    static Color equator = DefaultEquator;
    static Color ground = DefaultGround;

    internal static Color DefaultSky => new(0.212f, 0.227f, 0.259f);
    internal static Color DefaultEquator => new(0.114f, 0.125f, 0.133f);
    internal static Color DefaultGround => new(0.047f, 0.043f, 0.035f);

    /// <summary>The directional light that counts as the sun; none leaves the choice to the brightest one.</summary>
    public static Light? sun { get; set; }

    /// <summary>The material that draws the sky.</summary>
    public static Material? skybox { get; set; }

    /// <summary>The sky's share of the ambient light. Writing one of the three colours makes the ambient probe anew.</summary>
    public static Color ambientLight
    {
        get => sky;
        set
        {
            sky = value;
            UpdateProbe();
        }
    }

    public static Color ambientEquatorColor
    {
        get => equator;
        set
        {
            equator = value;
            UpdateProbe();
        }
    }

    public static Color ambientGroundColor
    {
        get => ground;
        set
        {
            ground = value;
            UpdateProbe();
        }
    }

    /// <summary>The light that surfaces gather from all around, where no probe of their own says otherwise.</summary>
    public static SphericalHarmonics ambientProbe { get; set; } = ProbeFromColors();

    public static float reflectionIntensity { get; set; } = 1f;

    public static ShadowmaskMode shadowmaskMode { get; set; }

    static void UpdateProbe() => ambientProbe = ProbeFromColors();

    static SphericalHarmonics ProbeFromColors() => SphericalHarmonics.Gradient(sky.linear, equator.linear, ground.linear);
}
