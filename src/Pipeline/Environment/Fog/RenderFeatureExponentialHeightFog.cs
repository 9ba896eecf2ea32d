using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws the fog of <see cref="ExponentialHeightFog"/> over opaque objects and the sky. Transparent objects are drawn later, and
/// their shaders apply the fog at their own distance. See content/shaders/include/HeightFog.glsl.
/// </summary>
[ScriptApi]
public sealed partial class RenderFeatureExponentialHeightFog : INBRPRenderFeaturePostEffect
{
    const string PassName = "ExponentialHeightFog";
    const string LightShaftPass = "LightShaftOcclusion";
    const string UseHeightFog = "USE_HEIGHT_FOG";
    const string UseLightShafts = "_USE_LIGHT_SHAFT_OCCLUSION";
    const float CentimetersPerMeter = 100f;

    /// <summary>The distance in meters that is assumed for the sky when calculating its fog.</summary>
    const float FarPlane = 1000000f;
    const float NearPlane = 0.3f;

    /// <summary>
    /// The maximum height of the camera above the fog in centimeters. A higher camera is treated as if it were at this height.
    /// </summary>
    const float MaxObserverHeight = 65536f;

    static readonly int hasHeightFog = Shader.PropertyToID("_HasHeightFog");
    static readonly int occlusion = Shader.PropertyToID("OcclusionTexture");
    static readonly int distantSkylight = Shader.PropertyToID("DistantSkyLightLutTexture");
    static readonly int skyDistance = Shader.PropertyToID("FogSkyDistance");
    static readonly int fogColor = Shader.PropertyToID("ExponentialFogColorParameter");
    static readonly int parameters = Shader.PropertyToID("ExponentialFogParameters");
    static readonly int parameters2 = Shader.PropertyToID("ExponentialFogParameters2");
    static readonly int parameters3 = Shader.PropertyToID("ExponentialFogParameters3");
    static readonly int lightDirection = Shader.PropertyToID("InscatteringLightDirection");
    static readonly int directionalColor = Shader.PropertyToID("FogDirectionalInscatteringColor");
    static readonly int illuminance = Shader.PropertyToID("AtmosphereLightIlluminanceOnGroundPostTransmittance");
    static readonly int skyContribution = Shader.PropertyToID("SkyAtmosphereHeightFogContribution");

    readonly SetUpFunc<DummyData> setUp;
    readonly RenderFunc<DummyData> render;
    readonly SetUpFunc<DummyData> preventCulling;
    readonly RenderFunc<DummyData> prepareLocalFog;
    readonly SetUpFunc<VolumetricFogData> setUpVolumetricFog;
    readonly RenderFunc<VolumetricFogData> renderVolumetricFog;
    readonly FogInfo[] fogInfos = new FogInfo[2];

    /// <summary>The material with two passes: for the scene, and for a face of the sky cubemap.</summary>
    public Material? m_mat;

    /// <summary>
    /// The compute shader that calculates the volumetric fog. If it is null, the height fog is also used near the camera.
    /// </summary>
    public ComputeShader? m_volumetricShader;

    public RenderFeatureExponentialHeightFog()
    {
        (setUp, render) = (SetUp, Render);
        (preventCulling, prepareLocalFog) = (PreventCulling, PrepareLocalFog);
        (setUpVolumetricFog, renderVolumetricFog) = (SetUpVolumetricFog, RenderVolumetricFog);
    }

    public Material? Mat => m_mat;

    static ExponentialHeightFog Fog => VolumeManager.stack.GetComponent<ExponentialHeightFog>();

    /// <summary>Returns a hash of all settings that affect the fog, or 0 if the fog is inactive.</summary>
    internal static int GetFogHash(NBRPRenderGraph graph) =>
        graph.HasActiveRenderFeature<RenderFeatureExponentialHeightFog>() ? Fog.GetValueHash() : 0;

    public override bool IsActive(NBRPRenderGraph graph) => m_mat.Exists() && base.IsActive(graph) && Fog.IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // Volumetric fog requires a perspective projection.
        if (HasVolumetricFog && !graph.FrameData.cameraData.camera.orthographic && context.IsIncluded(m_volumetricShader!))
        {
            graph.AddRenderPass("PrepareLocaVolumetricFogData", InjectPoint.RenderVolumetricFog, preventCulling, prepareLocalFog);
            graph.AddRenderPass(
                VolumetricPass,
                (int)InjectPoint.RenderVolumetricFog + 1,
                setUpVolumetricFog,
                renderVolumetricFog
            );
        }
        graph.AddRenderPass(PassName, InjectPoint.RenderExponentialHeightFog, setUp, render);
    }

    /// <summary>Declares the inputs of passes that draw objects in the fog.</summary>
    internal static void DeclareInputs(PassSetUpContext ctx)
    {
        if (!ctx.graph.HasRenderPass(PassName))
            return;
        DeclareSkylight(ctx);
        LightingInputs.DeclareTexture(ctx, VolumetricPass, IntegratedLightScattering, integratedLightScattering);
    }

    /// <summary>Enables fog in the shaders of the following draws. Each object is fogged at its own distance.</summary>
    internal static void EnableObjectFog(CommandBuffer cmd)
    {
        cmd.EnableKeyword(UseHeightFog);
        cmd.SetGlobalFloat(hasHeightFog, 1f);
    }

    internal static void DisableObjectFog(CommandBuffer cmd)
    {
        cmd.DisableKeyword(UseHeightFog);
        cmd.DisableKeyword(ApplyVolumetricFog);
        cmd.SetGlobalFloat(hasHeightFog, 0f);
    }

    /// <summary>Declares the sky light as an input of passes that draw fog.</summary>
    internal static void DeclareSkylight(PassSetUpContext ctx)
    {
        if (HasSky(ctx.graph))
            ctx.pass.InputTexture(RenderFeatureSkyAtmosphere.DistantSkylight, distantSkylight);
    }

    /// <summary>
    /// Calculates the shader parameters of both layers for a camera height in meters. HeightFog.glsl describes the order of the
    /// values.
    /// </summary>
    internal void ComputeFogParams(float cameraY, out Vector4 p1, out Vector4 p2, out Vector4 p3)
    {
        ExponentialHeightFog fog = Fog;
        ref FogInfo first = ref fogInfos[0];
        ref FogInfo second = ref fogInfos[1];
        first = CreateLayer(fog.FogIntensity.value * fog.Enable.blendFactor, fog.FogHeight.value, fog.FogHeightFallOff.value);
        second = CreateLayer(
            fog.SecFogIntensity.value * fog.Enable.blendFactor,
            fog.SecFogHeight.value,
            fog.SecFogHeightFallOff.value
        );
        second.Height += first.Height;

        float maxObserver = float.MaxValue;
        foreach (FogInfo layer in fogInfos)
            if (layer.Density > 0f)
                maxObserver = MathF.Min(maxObserver, layer.Height + MaxObserverHeight);
        float observer = MathF.Min(cameraY * CentimetersPerMeter, maxObserver);
        p1 = new(GetDensity(first), first.HeightFalloff, maxObserver, fog.StartDistance.value * CentimetersPerMeter);
        p2 = new(GetDensity(second), second.HeightFalloff, second.Density, second.Height);
        p3 = new(first.Density, first.Height, observer, fog.FogCutOffDistance.value * CentimetersPerMeter);

        static FogInfo CreateLayer(float intensity, float height, float falloff) =>
            new()
            {
                Density = intensity > 0f ? intensity / 1000f : 0f,
                Height = height * CentimetersPerMeter,
                HeightFalloff = falloff / 1000f,
            };
        float GetDensity(in FogInfo layer) =>
            layer.Density * MathF.Pow(2f, Math.Clamp(-layer.HeightFalloff * (observer - layer.Height), -125f, 126f));
    }

    /// <summary>
    /// Draws the fog over an output texture. With <paramref name="isCapture"/>, draws it over the bound face of the sky cubemap
    /// instead, as seen from the origin.
    /// </summary>
    /// <param name="fFar">The distance of the sky in meters.</param>
    public void DrawExponentialHeightFog(
        PassRenderContext ctx,
        Matrix4x4 view,
        Matrix4x4 proj,
        float cameraY,
        float fFar,
        ResourceProxy? output,
        bool isCapture
    )
    {
        CommandBuffer cmd = ctx.cmd;
        NBRPRenderUtils.SetScreenToWorld(cmd, view, proj);
        cmd.SetGlobalFloat(skyDistance, fFar);
        SetFog(ctx, cameraY);
        cmd.SetKeyword(ApplyVolumetricFog, !isCapture && ctx.graph.HasRenderPass(VolumetricPass));
        if (isCapture)
        {
            cmd.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
            cmd.DrawMesh(NBRPDrawUtils.FullscreenTriangle, Matrix4x4.identity, m_mat!, 0, 1);
            ctx.Execute();
            return;
        }
        cmd.SetKeyword(UseLightShafts, ctx.graph.HasRenderPass(LightShaftPass));
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, 0, output!, ctx.pass.GetParam(), needLoadRT: true);
    }

    /// <summary>Draws the fog over a face of the sky cubemap, which lights the scene.</summary>
    internal void DrawOverCapture(PassRenderContext ctx, in Matrix4x4 view) =>
        DrawExponentialHeightFog(
            ctx,
            view,
            CameraData.GetGPUProjectionMatrix(Matrix4x4.Perspective(90f, 1f, NearPlane, FarPlane)),
            0f,
            FarPlane,
            null,
            isCapture: true
        );

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        DeclareInputs(ctx);
        LightingInputs.DeclareTexture(ctx, LightShaftPass, RTNameConst.LightShaftOcclusion, occlusion);
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        CameraData frame = ctx.graph.FrameData.cameraData;
        var projection = Matrix4x4.Perspective(frame.camera.fieldOfView, frame.camera.aspect, NearPlane, FarPlane);
        DrawExponentialHeightFog(
            ctx,
            frame.ViewMatrix,
            CameraData.GetGPUProjectionMatrix(projection),
            frame.camera.transform.position.y,
            FarPlane,
            ctx.pass.ColorBuffers[0].handle,
            isCapture: false
        );
    }

    void SetFog(PassRenderContext ctx, float cameraY)
    {
        ExponentialHeightFog fog = Fog;
        CommandBuffer cmd = ctx.cmd;
        SetLayers(cmd, cameraY);
        // Fog reaches its maximum opacity at a large distance, even if its density is low.
        float opacity = fog.FogMaxOpacity.value * fog.Enable.blendFactor;
        cmd.SetGlobalVector(fogColor, fog.FogInscatteringColor.value.linear with { a = 1f - opacity });
        bool hasSky = HasSky(ctx.graph);
        cmd.SetGlobalFloat(skyContribution, hasSky ? fog.SkyAtmophereContribution.value : 0f);

        var (toLight, light) = GetSunlightOnGround(ctx.graph, hasSky);
        cmd.SetGlobalVector(illuminance, light);
        cmd.SetGlobalVector(
            directionalColor,
            (fog.DirectionalInscatteringColor.value.linear * GetLuminance(light)) with
            {
                a = fog.DirectionalInscatteringExponent.value,
            }
        );
        float startDistance = fog.DirectionalInscatteringStartDistance.value * CentimetersPerMeter;
        cmd.SetGlobalVector(lightDirection, new(toLight.x, toLight.y, toLight.z, startDistance));
    }

    void SetLayers(CommandBuffer cmd, float cameraY)
    {
        ComputeFogParams(cameraY, out Vector4 p1, out Vector4 p2, out Vector4 p3);
        cmd.SetGlobalVector(parameters, p1);
        cmd.SetGlobalVector(parameters2, p2);
        cmd.SetGlobalVector(parameters3, p3);
    }

    static bool HasSky(NBRPRenderGraph graph) => graph.HasActiveRenderFeature<RenderFeatureSkyAtmosphere>();

    /// <summary>
    /// Returns the direction to the sun and its light after absorption in the atmosphere. Both are zero if the main light is not
    /// directional.
    /// </summary>
    static (Vector3 ToLight, Color Light) GetSunlightOnGround(NBRPRenderGraph graph, bool hasSky)
    {
        LightData lights = graph.FrameData.lightData;
        if (
            lights.mainLightIndex < 0
            || lights.visibleLights[lights.mainLightIndex] is not { lightType: LightType.Directional } sun
        )
            return default;
        Vector3 toLight = -(Vector3)sun.localToWorldMatrix.GetColumn(2);
        Color light = hasSky ? sun.finalColor * RenderFeatureSkyAtmosphere.GetSunTransmittance(toLight) : sun.finalColor;
        return (toLight, (light * SkyAtmosphere.Intensity2Lux) with { a = light.a });
    }

    static float GetLuminance(Color light) => 0.3f * light.r + 0.59f * light.g + 0.11f * light.b;
}
