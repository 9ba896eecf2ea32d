using Engine;
using Engine.Rendering;
using VOSK.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws the fog of <see cref="SceneWeather"/> over all opaque objects. <see cref="SceneSetting"/> selects one of four fog types.
/// Objects that are drawn later apply the fog at their own distance.
/// </summary>
[ScriptApi]
public sealed class DRenderFeaturePostEffectFog : INBRPRenderFeaturePostEffect
{
    public static readonly string kRenderPassName = RenderPassNameConst.FogPass;
    const string End = "FogPassEnd";
    const string CloudPass = "FogBeforeSky";
    const int AfterAllSkies = (int)InjectPoint.RenderSkyAtmosphere + 1;

    static readonly string[] kinds = ["", "FOG_VOLUMES", "FOG_SKYBOX", "FOG_HDSTAGE"];

    // The fog parameters for everything that is drawn later. See Air.glsl.
    static readonly int clouds = Shader.PropertyToID("_FogClouds");
    static readonly int cloudColors = Shader.PropertyToID("_FogCloudColors");
    static readonly int isLevel = Shader.PropertyToID("_FogIsLevel");
    static readonly int isOfSky = Shader.PropertyToID("_FogOfSky");
    static readonly int sky = Shader.PropertyToID("_FogSky");

    static readonly (int Place, int Color)[] volumes =
    [
        (GlobalShaderID.fogVolume0Origin, GlobalShaderID.fogVolume0Color),
        (GlobalShaderID.fogVolume1Origin, GlobalShaderID.fogVolume1Color),
        (GlobalShaderID.fogVolume2Origin, GlobalShaderID.fogVolume2Color),
    ];

    readonly SetUpFunc<DummyData> setUp;
    readonly RenderFunc<DummyData> render;
    readonly RenderFunc<DummyData> renderClouds;

    /// <summary>The material with two passes: fog on opaque objects, and fog volumes in front of the sky.</summary>
    public Material? m_Material;

    // The fog parameters of the last active scene settings. They apply until other settings become active.
    FogType type;
    Vector4 m_SceneFog;
    Vector4 m_FogCoords;
    Vector4 m_FogInscatterVector;
    Color color;
    Color inscatterColor;

    public DRenderFeaturePostEffectFog() => (setUp, render, renderClouds) = (SetUp, Render, RenderClouds);

    static bool HasClouds =>
        VolumeManager.stack.GetComponent<SceneSetting>() is { fogType.value: (int)FogType.Volumes } setting && setting.IsActive();

    /// <summary>
    /// Returns whether the fog is active. Fog that starts behind the far clip plane is skipped, unless there are fog volumes.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph)
    {
        SceneWeather weather = VolumeManager.stack.GetComponent<SceneWeather>();
        return base.IsActive(graph)
            && m_Material.Exists()
            && weather.IsActive()
            && (HasClouds || weather.fogDepthStart.value < graph.FrameData.cameraData.camera.farClipPlane);
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass(kRenderPassName, (int)DInjectPoint.RenderFog, setUp, render);
        if (HasClouds)
            graph.AddRenderPass(CloudPass, AfterAllSkies, DeclareTextures, renderClouds);
        graph.AddRenderPass<DummyData>(End, InjectPoint.RenderPostEffect, KeepPass, Clear);
    }

    /// <summary>
    /// Projects a fog volume to the screen. Returns its position in the frame (xy), its distance (z) and its size (w).
    /// </summary>
    public Vector4 CalculateFogCoords(Camera camera, Vector4 origin)
    {
        Vector3 seen = camera.WorldToViewportPoint(origin);
        return m_FogCoords = new(seen.x, seen.y, seen.z, origin.w);
    }

    void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        if (VolumeManager.stack.GetComponent<SceneSetting>() is var setting && setting.IsActive())
            type = (FogType)setting.fogType.value;
        else if (type == FogType.Volumes)
            type = FogType.Default;
        for (int i = 1; i < kinds.Length; i++)
            m_Material!.SetKeyword(kinds[i], (int)type == i);
        DeclareTextures(ctx, ref data);
    }

    static void DeclareTextures(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        if (VolumeManager.stack.GetComponent<SceneSetting>().IsActive())
            ReadFog(VolumeManager.stack.GetComponent<SceneWeather>());
        CommandBuffer cmd = ctx.cmd;
        cmd.SetGlobalVector(GlobalShaderID.fogParams, m_SceneFog);
        cmd.SetGlobalColor(GlobalShaderID.fogColor, color);
        cmd.SetGlobalColor(GlobalShaderID.fogInscatterColor, inscatterColor);
        cmd.SetGlobalVector(GlobalShaderID.fogInscatterVector, m_FogInscatterVector);
        cmd.SetGlobalFloat(isLevel, type == FogType.HDStage ? 1f : 0f);
        if (type == FogType.Volumes)
            SetClouds(ctx, VolumeManager.stack.GetComponent<SceneWeather>());
        if (type == FogType.Skybox && m_Material!.GetTexture(GlobalShaderID.fogSkyboxTexture) is { } picture)
        {
            cmd.SetGlobalFloat(isOfSky, 1f);
            cmd.SetGlobalTexture(sky, picture);
            cmd.EnableKeyword(NBRPShaderKeywords.UnevenAir);
        }
        NBRPDrawUtils.DrawFullScreen(ctx, m_Material!);
    }

    void RenderClouds(PassRenderContext ctx, ref DummyData data) => NBRPDrawUtils.DrawFullScreen(ctx, m_Material!, 1);

    void ReadFog(SceneWeather weather)
    {
        m_SceneFog = new(
            weather.fogDepthStart.value,
            weather.fogDepthDensity.value * weather.isActive.share,
            weather.fogHeightStart.value,
            weather.fogHeightDensity.value
        );
        color = weather.fogColor.value.linear with { a = type == FogType.Skybox ? 0f : 1f };
        inscatterColor = type == FogType.Default ? weather.fogInscatterColor.value.linear : default;
        m_FogInscatterVector = weather.fogInscatterVector.value.normalized;
        m_FogInscatterVector.w = weather.fogInscatterExponent.value;
        if (type == FogType.Skybox)
            m_Material!.SetTexture(GlobalShaderID.fogSkyboxTexture, weather.fogSkyboxTexture.value);
    }

    void SetClouds(PassRenderContext ctx, SceneWeather weather)
    {
        Camera camera = ctx.graph.FrameData.cameraData.camera;
        ReadOnlySpan<Vector4> places =
        [
            CalculateFogCoords(camera, weather.fogVolume0Origin.value),
            CalculateFogCoords(camera, weather.fogVolume1Origin.value),
            CalculateFogCoords(camera, weather.fogVolume2Origin.value),
        ];
        ReadOnlySpan<Color> colors =
        [
            weather.fogVolume0Color.value,
            weather.fogVolume1Color.value,
            weather.fogVolume2Color.value,
        ];
        for (int i = 0; i < places.Length; i++)
        {
            m_Material!.SetVector(volumes[i].Place, places[i]);
            m_Material.SetColor(volumes[i].Color, colors[i]);
        }
        ctx.cmd.SetGlobalVectorArray(clouds, places);
        ctx.cmd.SetGlobalVectorArray(cloudColors, [colors[0].linear, colors[1].linear, colors[2].linear]);
        ctx.cmd.EnableKeyword(NBRPShaderKeywords.UnevenAir);
    }

    static void KeepPass(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    /// <summary>Disables the fog for everything that is drawn over the finished scene, such as the UI.</summary>
    static void Clear(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.SetGlobalVector(GlobalShaderID.fogParams, default);
        ctx.cmd.SetGlobalVector(GlobalShaderID.fogInscatterColor, default);
        ctx.cmd.SetGlobalFloat(isOfSky, 0f);
        ctx.cmd.SetGlobalVectorArray(cloudColors, [default, default, default]);
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.UnevenAir);
    }
}
