/*
 * Applies one of four fog types to the opaque scene and hands the same fog to later shaders
 * through global properties. SetUp chooses the type and the material keyword, and Render then
 * refreshes the stored parameters, sets the globals and draws. With fog volumes, a further pass
 * draws the material's second pass after the sky atmosphere. The last pass, at the post-effect
 * point, clears the globals. Type and parameters are kept in fields, so the fog of the last active
 * SceneSetting continues while none is active; ReadFog depends on the type that SetUp has chosen.
 */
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
    const string EndPassName = "FogPassEnd";
    const string VolumePassName = "FogBeforeSky";
    const int AfterSkyPoint = (int)InjectPoint.RenderSkyAtmosphere + 1;

    /// <summary>
    /// The index is the numerical value of FogType, so the order must match that enum. SetUp skips
    /// index 0, the type without a keyword.
    /// </summary>
    static readonly string[] typeKeywords = ["", "FOG_VOLUMES", "FOG_SKYBOX", "FOG_HDSTAGE"];

    // The fog parameters for everything that is drawn later. See Air.glsl.
    static readonly int fogClouds = Shader.PropertyToID("_FogClouds");
    static readonly int fogCloudColors = Shader.PropertyToID("_FogCloudColors");
    static readonly int fogIsLevel = Shader.PropertyToID("_FogIsLevel");
    static readonly int fogOfSky = Shader.PropertyToID("_FogOfSky");
    static readonly int fogSky = Shader.PropertyToID("_FogSky");

    /// <summary>
    /// The order must match the arrays in SetFogVolumes, which are read with the same index.
    /// </summary>
    static readonly (int Position, int Color)[] volumeProperties =
    [
        (GlobalShaderID.fogVolume0Origin, GlobalShaderID.fogVolume0Color),
        (GlobalShaderID.fogVolume1Origin, GlobalShaderID.fogVolume1Color),
        (GlobalShaderID.fogVolume2Origin, GlobalShaderID.fogVolume2Color),
    ];

    readonly SetUpFunc<DummyData> setUp;
    readonly RenderFunc<DummyData> render;
    readonly RenderFunc<DummyData> renderVolumes;

    /// <summary>The material with two passes: fog on opaque objects, and fog volumes in front of the sky.</summary>
    public Material? m_Material;

    // The fog parameters of the last active scene settings. They apply until other settings become active.
    FogType type;
    /// <summary>
    /// Depth start, depth density, height start and height density, in this order.
    /// </summary>
    Vector4 sceneFog;
    Vector4 fogCoords;
    Vector4 fogInscatterVector;
    Color color;
    Color inscatterColor;

    public DRenderFeaturePostEffectFog() => (setUp, render, renderVolumes) = (SetUp, Render, RenderVolumes);

    /// <summary>
    /// Tests the current settings instead of the stored type, because IsActive and AddRenderPasses
    /// need the answer before SetUp updates that field.
    /// </summary>
    static bool HasFogVolumes =>
        VolumeManager.stack.GetComponent<SceneSetting>() is { fogType.value: (int)FogType.Volumes } setting && setting.IsActive();

    /// <summary>
    /// Returns whether the fog is active. Fog that starts behind the far clip plane is skipped, unless there are fog volumes.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph)
    {
        SceneWeather weather = VolumeManager.stack.GetComponent<SceneWeather>();
        // With a far clip plane at 1000, fog that starts at 1200 is skipped. Fog volumes have
        // their own positions, so this distance does not decide about them.
        return base.IsActive(graph)
            && m_Material.Exists()
            && weather.IsActive()
            && (HasFogVolumes || weather.fogDepthStart.value < graph.FrameData.cameraData.camera.farClipPlane);
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass(kRenderPassName, (int)DInjectPoint.RenderFog, setUp, render);
        // Added under the same condition that lets SetUp choose the type Volumes, so the extra
        // pass and the keyword agree.
        if (HasFogVolumes)
            graph.AddRenderPass(VolumePassName, AfterSkyPoint, DeclareTextures, renderVolumes);
        graph.AddRenderPass<DummyData>(EndPassName, InjectPoint.RenderPostEffect, PreventCulling, DisableFog);
    }

    /// <summary>
    /// Projects a fog volume to the screen. Returns its position in the frame (xy), its distance (z) and its size (w).
    /// </summary>
    public Vector4 CalculateFogCoords(Camera camera, Vector4 origin)
    {
        // The conversion to Vector3 drops the size in w, which is added back unchanged. A volume
        // of size 5 in the middle of the frame at distance 30 gives (0.5, 0.5, 30, 5).
        Vector3 viewportPoint = camera.WorldToViewportPoint(origin);
        return fogCoords = new(viewportPoint.x, viewportPoint.y, viewportPoint.z, origin.w);
    }

    void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        // The "is var" pattern also matches null and merely names the component, so the volume
        // stack must contain a SceneSetting.
        if (VolumeManager.stack.GetComponent<SceneSetting>() is var setting && setting.IsActive())
            type = (FogType)setting.fogType.value;
        else if (type == FogType.Volumes)
            type = FogType.Default;
        // Each keyword is set or cleared, so none remains from an earlier type. Type 2 enables
        // FOG_SKYBOX and disables the other two.
        for (int i = 1; i < typeKeywords.Length; i++)
            m_Material!.SetKeyword(typeKeywords[i], (int)type == i);
        DeclareTextures(ctx, ref data);
    }

    static void DeclareTextures(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        // Skipped without active settings, so that the stored values of the last active ones are
        // used again.
        if (VolumeManager.stack.GetComponent<SceneSetting>().IsActive())
            ReadFog(VolumeManager.stack.GetComponent<SceneWeather>());
        CommandBuffer cmd = ctx.cmd;
        cmd.SetGlobalVector(GlobalShaderID.fogParams, sceneFog);
        cmd.SetGlobalColor(GlobalShaderID.fogColor, color);
        cmd.SetGlobalColor(GlobalShaderID.fogInscatterColor, inscatterColor);
        cmd.SetGlobalVector(GlobalShaderID.fogInscatterVector, fogInscatterVector);
        // Written in both cases, because DisableFog does not reset it. The sky flag and the
        // UnevenAir keyword are just switched on here and rely on DisableFog to switch them off.
        cmd.SetGlobalFloat(fogIsLevel, type == FogType.HDStage ? 1f : 0f);
        if (type == FogType.Volumes)
            SetFogVolumes(ctx, VolumeManager.stack.GetComponent<SceneWeather>());
        // The texture is read back from the material, where ReadFog stored it, so it is also
        // available when ReadFog was skipped. Without a texture, later shaders keep the plain fog
        // color.
        if (type == FogType.Skybox && m_Material!.GetTexture(GlobalShaderID.fogSkyboxTexture) is { } skyTexture)
        {
            cmd.SetGlobalFloat(fogOfSky, 1f);
            cmd.SetGlobalTexture(fogSky, skyTexture);
            cmd.EnableKeyword(NBRPShaderKeywords.UnevenAir);
        }
        NBRPDrawUtils.DrawFullScreen(ctx, m_Material!);
    }

    void RenderVolumes(PassRenderContext ctx, ref DummyData data) => NBRPDrawUtils.DrawFullScreen(ctx, m_Material!, 1);

    void ReadFog(SceneWeather weather)
    {
        // The blend factor fades the depth fog: a density of 0.02 at a factor of 0.5 becomes 0.01.
        sceneFog = new(
            weather.fogDepthStart.value,
            weather.fogDepthDensity.value * weather.isActive.blendFactor,
            weather.fogHeightStart.value,
            weather.fogHeightDensity.value
        );
        // An alpha of 0 marks the skybox type for the shaders; the other types have 1.
        color = weather.fogColor.value.linear with { a = type == FogType.Skybox ? 0f : 1f };
        inscatterColor = type == FogType.Default ? weather.fogInscatterColor.value.linear : default;
        fogInscatterVector = weather.fogInscatterVector.value.normalized;
        // The exponent must be written after the normalization, which would otherwise change or
        // overwrite it.
        fogInscatterVector.w = weather.fogInscatterExponent.value;
        if (type == FogType.Skybox)
            m_Material!.SetTexture(GlobalShaderID.fogSkyboxTexture, weather.fogSkyboxTexture.value);
    }

    void SetFogVolumes(PassRenderContext ctx, SceneWeather weather)
    {
        // The projected positions depend on the camera, so they are calculated anew for each
        // camera that is rendered.
        Camera camera = ctx.graph.FrameData.cameraData.camera;
        ReadOnlySpan<Vector4> coordinates =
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
        for (int i = 0; i < coordinates.Length; i++)
        {
            m_Material!.SetVector(volumeProperties[i].Position, coordinates[i]);
            m_Material.SetColor(volumeProperties[i].Color, colors[i]);
        }
        ctx.cmd.SetGlobalVectorArray(fogClouds, coordinates);
        // The globals get linear colors, while the material receives the colors as they are set.
        ctx.cmd.SetGlobalVectorArray(fogCloudColors, [colors[0].linear, colors[1].linear, colors[2].linear]);
        ctx.cmd.EnableKeyword(NBRPShaderKeywords.UnevenAir);
    }

    static void PreventCulling(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    /// <summary>Disables the fog for everything that is drawn over the finished scene, such as the UI.</summary>
    static void DisableFog(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.SetGlobalVector(GlobalShaderID.fogParams, default);
        ctx.cmd.SetGlobalVector(GlobalShaderID.fogInscatterColor, default);
        ctx.cmd.SetGlobalFloat(fogOfSky, 0f);
        // Clears the same three entries that SetFogVolumes fills, so no volume color is left over.
        ctx.cmd.SetGlobalVectorArray(fogCloudColors, [default, default, default]);
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.UnevenAir);
    }
}
