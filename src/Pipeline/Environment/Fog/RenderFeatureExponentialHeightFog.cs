using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The fog of <see cref="ExponentialHeightFog"/>, drawn over solid things and the sky. Transparent things come after it and reckon with it
/// by themselves, each at its own distance: see content/shaders/include/HeightFog.glsl.
/// </summary>
[ScriptApi]
public sealed partial class RenderFeatureExponentialHeightFog : INBRPRenderFeaturePostEffect
{
    const string PassName = "ExponentialHeightFog";
    const string LightShaftPass = "LightShaftOcclusion";
    const string UseHeightFog = "USE_HEIGHT_FOG";
    const string UsesLightShafts = "_USE_LIGHT_SHAFT_OCCLUSION";
    const float CentimetresPerMetre = 100f;

    /// <summary>The sky lies this far behind the fog, in metres.</summary>
    const float FarPlane = 1000000f;
    const float NearPlane = 0.3f;

    /// <summary>In centimetres: a camera higher than this above the fog counts as one that is just so high.</summary>
    const float HighestObserver = 65536f;

    static readonly int hasHeightFog = Shader.PropertyToID("_HasHeightFog");
    static readonly int m_occlusion = Shader.PropertyToID("OcclusionTexture");
    static readonly int m_distantSkylight = Shader.PropertyToID("DistantSkyLightLutTexture");
    static readonly int skyDistance = Shader.PropertyToID("FogSkyDistance");
    static readonly int color = Shader.PropertyToID("ExponentialFogColorParameter");
    static readonly int parameters = Shader.PropertyToID("ExponentialFogParameters");
    static readonly int parameters2 = Shader.PropertyToID("ExponentialFogParameters2");
    static readonly int parameters3 = Shader.PropertyToID("ExponentialFogParameters3");
    static readonly int lightDirection = Shader.PropertyToID("InscatteringLightDirection");
    static readonly int directionalColor = Shader.PropertyToID("FogDirectionalInscatteringColor");
    static readonly int illuminance = Shader.PropertyToID("AtmosphereLightIlluminanceOnGroundPostTransmittance");
    static readonly int skyContribution = Shader.PropertyToID("SkyAtmosphereHeightFogContribution");

    readonly SetUpFunc<DummyData> setUp;
    readonly RenderFunc<DummyData> render;
    readonly SetUpFunc<DummyData> keepPass;
    readonly RenderFunc<DummyData> prepareLocalFog;
    readonly SetUpFunc<VolumetricFogData> setUpVolumetricFog;
    readonly RenderFunc<VolumetricFogData> renderVolumetricFog;
    readonly FogInfo[] m_FogInfos = new FogInfo[2];

    /// <summary>Passes: over the scene, and over a side of the picture of the sky.</summary>
    public Material? m_mat;

    /// <summary>Without it the fog near the eye looks like the rest.</summary>
    public ComputeShader? m_volumetricShader;

    public RenderFeatureExponentialHeightFog()
    {
        (setUp, render) = (SetUp, Render);
        (keepPass, prepareLocalFog) = (KeepPass, PrepareLocalFog);
        (setUpVolumetricFog, renderVolumetricFog) = (SetUpVolumetricFog, RenderVolumetricFog);
    }

    public Material? Mat => m_mat;

    static ExponentialHeightFog Fog => VolumeManager.stack.GetComponent<ExponentialHeightFog>();

    /// <summary>A number for all that decides what the fog looks like.</summary>
    internal static int HashOfFog(NBRPRenderGraph graph) =>
        graph.HasActiveRenderFeature<RenderFeatureExponentialHeightFog>() ? Fog.GetValueHash() : 0;

    public override bool IsActive(NBRPRenderGraph graph) => m_mat.Exists() && base.IsActive(graph) && Fog.IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // An even view has no cells that get wider with the distance.
        if (HasVolumetricFog && !graph.FrameData.cameraData.camera.orthographic && context.Admits(m_volumetricShader!))
        {
            graph.AddRenderPass("PrepareLocaVolumetricFogData", InjectPoint.RenderVolumetricFog, keepPass, prepareLocalFog);
            graph.AddRenderPass(
                VolumetricPass,
                (int)InjectPoint.RenderVolumetricFog + 1,
                setUpVolumetricFog,
                renderVolumetricFog
            );
        }
        graph.AddRenderPass(PassName, InjectPoint.RenderExponentialHeightFog, setUp, render);
    }

    /// <summary>For passes whose things stand in the fog.</summary>
    internal static void DeclareInputs(PassSetUpContext ctx)
    {
        if (!ctx.graph.HasRenderPass(PassName))
            return;
        DeclareSkylight(ctx);
        LitInputs.ReadFrom(ctx, VolumetricPass, IntegratedLightScattering, m_integratedLightScattering);
    }

    /// <summary>What is drawn next stands in the fog, each thing at its own distance.</summary>
    internal static void BeginThingsInFog(CommandBuffer cmd)
    {
        cmd.EnableKeyword(UseHeightFog);
        cmd.SetGlobalFloat(hasHeightFog, 1f);
    }

    internal static void EndThingsInFog(CommandBuffer cmd)
    {
        cmd.DisableKeyword(UseHeightFog);
        cmd.DisableKeyword(ApplyVolumetricFog);
        cmd.SetGlobalFloat(hasHeightFog, 0f);
    }

    /// <summary>For passes that draw the fog behind everything.</summary>
    internal static void DeclareSkylight(PassSetUpContext ctx)
    {
        if (HasSky(ctx.graph))
            ctx.pass.InputTexture(RenderFeatureSkyAtmosphere.DistantSkylight, m_distantSkylight);
    }

    /// <summary>The layers as seen by a camera at a height, in metres: see HeightFog.glsl for the order of the values.</summary>
    internal void ComputeFogParams(float cameraY, out Vector4 p1, out Vector4 p2, out Vector4 p3)
    {
        ExponentialHeightFog fog = Fog;
        ref FogInfo first = ref m_FogInfos[0];
        ref FogInfo second = ref m_FogInfos[1];
        first = Layer(fog.FogIntensity.value * fog.Enable.share, fog.FogHeight.value, fog.FogHeightFallOff.value);
        second = Layer(fog.SecFogIntensity.value * fog.Enable.share, fog.SecFogHeight.value, fog.SecFogHeightFallOff.value);
        second.Height += first.Height;

        float highest = float.MaxValue;
        foreach (FogInfo layer in m_FogInfos)
            if (layer.Density > 0f)
                highest = MathF.Min(highest, layer.Height + HighestObserver);
        float observer = MathF.Min(cameraY * CentimetresPerMetre, highest);
        p1 = new(AtHeight(first), first.HeightFalloff, highest, fog.StartDistance.value * CentimetresPerMetre);
        p2 = new(AtHeight(second), second.HeightFalloff, second.Density, second.Height);
        p3 = new(first.Density, first.Height, observer, fog.FogCutOffDistance.value * CentimetresPerMetre);

        static FogInfo Layer(float intensity, float height, float falloff) =>
            new()
            {
                Density = intensity > 0f ? intensity / 1000f : 0f,
                Height = height * CentimetresPerMetre,
                HeightFalloff = falloff / 1000f,
            };
        float AtHeight(in FogInfo layer) =>
            layer.Density * MathF.Pow(2f, Math.Clamp(-layer.HeightFalloff * (observer - layer.Height), -125f, 126f));
    }

    /// <summary>Draws the fog over the output, or over what is bound: a side of the picture of the sky, seen from the origin.</summary>
    /// <param name="fFar">How far away the sky is.</param>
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
        cmd.SetKeyword(UsesLightShafts, ctx.graph.HasRenderPass(LightShaftPass));
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, 0, output!, ctx.pass.GetParam(), needLoadRT: true);
    }

    /// <summary>Draws the fog over one side of the picture of the sky that things are lit by.</summary>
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
        LitInputs.ReadFrom(ctx, LightShaftPass, RTNameConst.LightShaftOcclusion, m_occlusion);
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
        // Far away even the thinnest fog is as thick as it can be.
        float opacity = fog.FogMaxOpacity.value * fog.Enable.share;
        cmd.SetGlobalVector(color, fog.FogInscatteringColor.value.linear with { a = 1f - opacity });
        bool hasSky = HasSky(ctx.graph);
        cmd.SetGlobalFloat(skyContribution, hasSky ? fog.SkyAtmophereContribution.value : 0f);

        var (toLight, light) = SunOnGround(ctx.graph, hasSky);
        cmd.SetGlobalVector(illuminance, light);
        cmd.SetGlobalVector(
            directionalColor,
            (fog.DirectionalInscatteringColor.value.linear * Luminance(light)) with
            {
                a = fog.DirectionalInscatteringExponent.value,
            }
        );
        float start = fog.DirectionalInscatteringStartDistance.value * CentimetresPerMetre;
        cmd.SetGlobalVector(lightDirection, new(toLight.x, toLight.y, toLight.z, start));
    }

    void SetLayers(CommandBuffer cmd, float cameraY)
    {
        ComputeFogParams(cameraY, out Vector4 p1, out Vector4 p2, out Vector4 p3);
        cmd.SetGlobalVector(parameters, p1);
        cmd.SetGlobalVector(parameters2, p2);
        cmd.SetGlobalVector(parameters3, p3);
    }

    static bool HasSky(NBRPRenderGraph graph) => graph.HasActiveRenderFeature<RenderFeatureSkyAtmosphere>();

    /// <summary>The way to the sun, and its light when it has come through the air; nothing where no such light is.</summary>
    static (Vector3 ToLight, Color Light) SunOnGround(NBRPRenderGraph graph, bool hasSky)
    {
        LightData lights = graph.FrameData.lightData;
        if (
            lights.mainLightIndex < 0
            || lights.visibleLights[lights.mainLightIndex] is not { lightType: LightType.Directional } sun
        )
            return default;
        Vector3 toLight = -(Vector3)sun.localToWorldMatrix.GetColumn(2);
        Color light = hasSky ? sun.finalColor * RenderFeatureSkyAtmosphere.TransmittanceTo(toLight) : sun.finalColor;
        return (toLight, (light * SkyAtmosphere.Intensity2Lux) with { a = light.a });
    }

    static float Luminance(Color light) => 0.3f * light.r + 0.59f * light.g + 0.11f * light.b;
}
