/*
 * Draws fog and cloud shadows as a full-screen pass and publishes matching values as global shader
 * properties for whatever is drawn afterwards. SetUp copies the volume settings to the material,
 * advances the two cloud drifts and declares the textures; Render then draws and sets the globals,
 * reading the drifts without advancing them. A second pass at the post-effect point clears the
 * globals, so the two passes belong together. The drifts are static and shared by all instances,
 * and the fog distances pass through NBRPRenderConfigSetting, where scripts can replace them.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws the fog and cloud shadows of <see cref="GlobalWeather"/> over opaque objects and the sky. Transparent objects are drawn
/// later, and their shaders apply the fog at their own distance.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureGlobalWeather : RenderFeatureVolumeBase<GlobalWeather>
{
    public static readonly string passName = "GlobalWeather";
    public static readonly string WEATHER_DEPTHFOG = "WEATHER_DEPTHFOG";
    public static readonly string WEATHER_HEIGHTFOG = "WEATHER_HEIGHTFOG";
    public static readonly string WEATHER_CLOUDSHADOW = "WEATHER_CLOUDSHADOW";
    const string EndPassName = "GlobalWeatherEnd";

    const int BeforeTransparentPoint = (int)InjectPoint.RenderFowardTransparent - 1;

    static readonly int fogColor = Shader.PropertyToID("_FogColor");
    static readonly int fogParams = Shader.PropertyToID("_FogParams");
    static readonly int noiseParams0 = Shader.PropertyToID("_NoiseParams0");
    static readonly int noiseParams1 = Shader.PropertyToID("_NoiseParams1");
    static readonly int noiseDrift = Shader.PropertyToID("_NoiseDrift");
    static readonly int noiseMap = Shader.PropertyToID("_NoiseMap");

    // The fog parameters for all other shaders. See Air.glsl.
    static readonly int weatherFog = Shader.PropertyToID("_WeatherFog");
    static readonly int weatherFogColor = Shader.PropertyToID("_WeatherFogColor");
    static readonly int weatherShade = Shader.PropertyToID("_WeatherShade");

    // The movement of the two cloud layers.
    static DriftAccumulator cloudDrift0;
    /// <summary>
    /// Neither drift field may be readonly: Advance changes the struct in place, and on a readonly
    /// field it would change a temporary copy, so the clouds would stand still.
    /// </summary>
    static DriftAccumulator cloudDrift1;

    readonly SetUpFunc<DummyData> setUp;
    readonly RenderFunc<DummyData> render;

    public Material? globalWeatherMaterial;

    /// <summary>
    /// The delegates are created once and reused, because converting an instance method on each
    /// call of AddRenderPasses would allocate a new delegate.
    /// </summary>
    public DRenderFeatureGlobalWeather() => (setUp, render) = (SetUp, Render);

    /// <summary>
    /// SetUp and Render use the material without a null check and rely on this test.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) => globalWeatherMaterial.Exists() && base.IsActive(graph);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass(passName, BeforeTransparentPoint, setUp, render);
        // This pass declares no textures and just changes global state, so PreventCulling keeps
        // the graph from dropping it as unused.
        graph.AddRenderPass<DummyData>(EndPassName, InjectPoint.RenderPostEffect, PreventCulling, DisableFog);
    }

    void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        GlobalWeather weather = volumeData;
        Material material = globalWeatherMaterial!;
        material.SetKeyword(WEATHER_DEPTHFOG, weather.m_DepthFog.value);
        material.SetKeyword(WEATHER_HEIGHTFOG, weather.m_HeightFog.value);
        material.SetKeyword(WEATHER_CLOUDSHADOW, weather.m_CloudShadow.value);
        material.SetColor(fogColor, weather.m_FogColor.value with { a = weather.m_IsActive.blendFactor });
        material.SetVector(fogParams, GetFogParams(weather));
        material.SetVector(
            noiseParams0,
            new(
                weather.m_NoiseScale0.value,
                weather.m_NoiseSpeed0.value,
                weather.m_NoiseScale1.value,
                weather.m_NoiseSpeed1.value
            )
        );
        material.SetVector(noiseParams1, GetShadowParams(weather));
        // Advance adds to the drift once per frame and returns the stored value for further
        // cameras, so all cameras in a frame see the same clouds.
        material.SetVector(
            noiseDrift,
            new(cloudDrift0.Advance(weather.m_NoiseSpeed0.value), cloudDrift1.Advance(weather.m_NoiseSpeed1.value), 0f, 0f)
        );
        material.SetTexture(noiseMap, weather.m_NoiseMap.value);
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
    }

    /// <summary>
    /// Returns the fog parameters. Scripts can override the distances; otherwise the current distances are stored so that scripts
    /// can read them.
    /// </summary>
    static Vector4 GetFogParams(GlobalWeather weather)
    {
        if (!NBRPRenderConfigSetting.isModifyFogValue)
        {
            NBRPRenderConfigSetting.SetFogDepthStart(weather.m_FogDepthStart.value);
            NBRPRenderConfigSetting.SetFogDepthRange(weather.m_FogDepthRange.value);
        }
        // The lower limit of 0.01 keeps a range of 0 set by a script from reaching the shaders,
        // where Render uses 0 to mean that the fog is off.
        return new(
            NBRPRenderConfigSetting.fogDepthStart,
            MathF.Max(NBRPRenderConfigSetting.fogDepthRange, 0.01f),
            weather.m_FogHeightStart.value,
            weather.m_FogHeightRange.value
        );
    }

    /// <summary>
    /// The opacity fades with the volume: 0.5 at a blend factor of 0.5 gives 0.25. The material and
    /// the globals both use this result, so opaque and later objects match.
    /// </summary>
    static Vector4 GetShadowParams(GlobalWeather weather) =>
        new(
            weather.m_NoiseCover.value,
            weather.m_NoiseOpacity.value * weather.m_IsActive.blendFactor,
            weather.m_NoiseSoftness.value,
            weather.m_SunExponent.value
        );

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        NBRPDrawUtils.DrawFullScreen(ctx, globalWeatherMaterial!);

        GlobalWeather weather = volumeData;
        // A range of 0 disables the fog.
        Vector4 fog = GetFogParams(weather);
        // Later shaders get no keywords for the fog types from here, so a switched-off type is
        // expressed by its range. With depth fog off, a range of 50 becomes 0.
        fog.y = weather.m_DepthFog.value ? fog.y : 0f;
        fog.w = weather.m_HeightFog.value ? fog.w : 0f;
        ctx.cmd.SetGlobalVector(weatherFog, fog);
        ctx.cmd.SetGlobalColor(weatherFogColor, weather.m_FogColor.value.linear with { a = weather.m_IsActive.blendFactor });
        // Set even without cloud shadows, because the last component is the exponent of the sun's
        // glow.
        ctx.cmd.SetGlobalVector(weatherShade, GetShadowParams(weather));
        if (weather.m_CloudShadow.value && weather.m_NoiseMap.value is { } map && map.Exists())
            CloudShadows.Enable(
                ctx.cmd,
                map,
                new(weather.m_NoiseScale0.value, weather.m_NoiseScale1.value, cloudDrift0.Value, cloudDrift1.Value),
                GetShadowParams(weather)
            );
    }

    static void PreventCulling(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    /// <summary>Disables the fog for everything that is drawn over the finished scene, such as the UI.</summary>
    static void DisableFog(PassRenderContext ctx, ref DummyData data)
    {
        // The alpha of this color holds the blend factor, so zero removes the fog although the
        // distances in _WeatherFog remain set.
        ctx.cmd.SetGlobalVector(weatherFogColor, default);
        ctx.cmd.SetGlobalVector(weatherShade, default);
        CloudShadows.Disable(ctx.cmd);
    }
}
