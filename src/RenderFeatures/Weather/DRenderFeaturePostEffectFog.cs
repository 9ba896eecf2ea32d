using Engine;
using Engine.Rendering;
using VOSK.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The fog that <see cref="SceneWeather"/> describes, in one of four ways that <see cref="SceneSetting"/> chooses. It is drawn over all
/// solid things; what is drawn after them reckons with it by itself, each thing at its own distance.
/// </summary>
[ScriptApi]
public sealed class DRenderFeaturePostEffectFog : INBRPRenderFeaturePostEffect
{
    public static readonly string kRenderPassName = "FogPass";
    const string End = "FogPassEnd";
    const string CloudPass = "FogBeforeSky";
    const int AfterAllSkies = (int)InjectPoint.RenderSkyAtmosphere + 1;

    static readonly string[] kinds = ["", "FOG_VOLUMES", "FOG_SKYBOX", "FOG_HDSTAGE"];

    readonly SetUpFunc<DummyData> setUp;
    readonly RenderFunc<DummyData> render;
    readonly RenderFunc<DummyData> renderClouds;

    /// <summary>Passes: the fog over solid things, the clouds of it before the sky.</summary>
    public Material? m_Material;

    Vector4 m_SceneFog;
    Vector4 m_FogCoords;
    Vector4 m_FogInscatterVector;

    public DRenderFeaturePostEffectFog() => (setUp, render, renderClouds) = (SetUp, Render, RenderClouds);

    static bool HasClouds =>
        VolumeManager.stack.GetComponent<SceneSetting>() is { fogType.value: (int)FogType.Volumes } setting && setting.IsActive();

    /// <summary>Fog that begins behind everything that the camera sees costs nothing, unless there are clouds before it.</summary>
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

    /// <summary>Where the camera sees a place: x and y in the picture, the distance, and the size of what is there.</summary>
    public Vector4 CalculateFogCoords(Camera camera, Vector4 origin)
    {
        Vector3 seen = camera.WorldToViewportPoint(origin);
        return m_FogCoords = new(seen.x, seen.y, seen.z, origin.w);
    }

    void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        SceneSetting setting = VolumeManager.stack.GetComponent<SceneSetting>();
        if (setting.IsActive())
            for (int i = 1; i < kinds.Length; i++)
                m_Material!.SetKeyword(kinds[i], setting.fogType.value == i);
        DeclareTextures(ctx, ref data);
    }

    static void DeclareTextures(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        SceneSetting setting = VolumeManager.stack.GetComponent<SceneSetting>();
        if (setting.IsActive())
            SetFog(ctx, VolumeManager.stack.GetComponent<SceneWeather>(), (FogType)setting.fogType.value);
        NBRPDrawUtils.DrawFullScreen(ctx, m_Material!);
    }

    void RenderClouds(PassRenderContext ctx, ref DummyData data) => NBRPDrawUtils.DrawFullScreen(ctx, m_Material!, 1);

    void SetFog(PassRenderContext ctx, SceneWeather weather, FogType type)
    {
        CommandBuffer cmd = ctx.cmd;
        m_SceneFog = new(
            weather.fogDepthStart.value,
            weather.fogDepthDensity.value * weather.isActive.share,
            weather.fogHeightStart.value,
            weather.fogHeightDensity.value
        );
        cmd.SetGlobalVector(GlobalShaderID.fogParams, m_SceneFog);
        cmd.SetGlobalColor(GlobalShaderID.fogColor, weather.fogColor.value.linear with { a = type == FogType.Skybox ? 0f : 1f });
        switch (type)
        {
            case FogType.Default:
                m_FogInscatterVector = weather.fogInscatterVector.value.normalized;
                m_FogInscatterVector.w = weather.fogInscatterExponent.value;
                cmd.SetGlobalColor(GlobalShaderID.fogInscatterColor, weather.fogInscatterColor.value.linear);
                cmd.SetGlobalVector(GlobalShaderID.fogInscatterVector, m_FogInscatterVector);
                break;
            case FogType.Volumes:
                Camera camera = ctx.graph.FrameData.cameraData.camera;
                SetVolume(
                    camera,
                    GlobalShaderID.fogVolume0Origin,
                    weather.fogVolume0Origin,
                    GlobalShaderID.fogVolume0Color,
                    weather.fogVolume0Color
                );
                SetVolume(
                    camera,
                    GlobalShaderID.fogVolume1Origin,
                    weather.fogVolume1Origin,
                    GlobalShaderID.fogVolume1Color,
                    weather.fogVolume1Color
                );
                SetVolume(
                    camera,
                    GlobalShaderID.fogVolume2Origin,
                    weather.fogVolume2Origin,
                    GlobalShaderID.fogVolume2Color,
                    weather.fogVolume2Color
                );
                break;
            case FogType.Skybox:
                m_Material!.SetTexture(GlobalShaderID.fogSkyboxTexture, weather.fogSkyboxTexture.value);
                break;
        }
    }

    void SetVolume(Camera camera, int place, Vector4Parameter origin, int tint, ColorParameter color)
    {
        m_Material!.SetVector(place, CalculateFogCoords(camera, origin.value));
        m_Material.SetColor(tint, color.value);
    }

    static void KeepPass(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    /// <summary>What is drawn over the finished scene, such as the UI, stands in no fog.</summary>
    static void Clear(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.SetGlobalVector(GlobalShaderID.fogParams, default);
        ctx.cmd.SetGlobalVector(GlobalShaderID.fogInscatterColor, default);
    }
}
