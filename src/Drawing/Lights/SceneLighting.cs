namespace Engine.Rendering;

/// <summary>Specifies whether shadow masks replace real-time shadows everywhere, or only beyond the shadow distance.</summary>
[ScriptApi]
public enum ShadowmaskMode
{
    Shadowmask = 0,
    DistanceShadowmask = 1,
}

/// <summary>
/// The ambient light, the sky and the reflections of the scene. The settings apply to all loaded scenes and stay until they are
/// changed.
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

    /// <summary>
    /// Gets or sets the directional light that represents the sun. If it is null or disabled, the directional light with the
    /// highest intensity is used.
    /// </summary>
    public static Light? sun { get; set; }

    /// <summary>Gets or sets the material that draws the sky.</summary>
    public static Material? skybox { get; set; }

    /// <summary>
    /// Gets or sets the ambient light from above. Setting one of the three ambient colors recalculates the ambient probe.
    /// </summary>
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

    /// <summary>Gets or sets the ambient light that all surfaces receive. Setting an ambient color replaces it.</summary>
    public static SphericalHarmonics ambientProbe { get; set; } = CreateProbe();

    public static float reflectionIntensity { get; set; } = 1f;

    public static ShadowmaskMode shadowmaskMode { get; set; }

    static void UpdateProbe() => ambientProbe = CreateProbe();

    static SphericalHarmonics CreateProbe() => SphericalHarmonics.Gradient(sky.linear, equator.linear, ground.linear);
}
