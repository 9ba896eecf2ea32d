using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Ground truth ambient occlusion (GTAO): darkens corners, creases and contact areas that receive little ambient light. For each
/// pixel, the shader searches the depth buffer in a few directions for the horizon above the surface.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureGTAO : INBRPRenderFeature
{
    const string PassName = "GTAO";
    const string UseNormalBuffer = "USE_NORMALBUFFER";

    static readonly int depth = Shader.PropertyToID("GTAOSceneDepthTexture");
    static readonly int aoInput = Shader.PropertyToID("AOInputTexture");
    static readonly int normal = Shader.PropertyToID("NormalTexture");
    static readonly int occlusion = Shader.PropertyToID(RTNameConst.AmbientOcclusionTexture);
    static readonly int noise = Shader.PropertyToID("_NoiseOffset");

    readonly SetUpFunc<GTAOData> setUp;
    readonly RenderFunc<GTAOData> render;

    /// <summary>The material with three passes: horizon search, smoothing, and darkening the frame.</summary>
    public Material? m_mat;

    /// <summary>The fraction of direct sunlight that is exempt from the darkening. 0 also darkens sunlit surfaces.</summary>
    public float m_DirectLightingStrength = 1f;

    // These values are overwritten by the volume settings in each frame.
    public float AmbientOcclusionFadeRadius = 50f;
    public float AmbientOcclusionFadeDistance = 80f;
    public float AmbientOcclusionPower = 0.02f;
    public float AmbientOcclusionIntensity = 0.5f;

    /// <summary>The distance in meters beyond which objects do not occlude a surface.</summary>
    public float FalloffEnd = 2f;

    /// <summary>The number of planes through the view direction in which the horizon is searched.</summary>
    public float NumAngles = 2f;

    /// <summary>The assumed thickness of objects, from 0 to 1. With lower values, more light passes behind them.</summary>
    public float ThicknessBlend = 0.75f;

    /// <summary>
    /// Whether normals are read from the G-buffer of the deferred path. Otherwise, they are reconstructed from the depth.
    /// </summary>
    public bool m_useNormalBuffer;

    public RenderFeatureGTAO() => (setUp, render) = (SetUp, Render);

    /// <summary>Returns whether the effect is active. The shader requires a perspective projection.</summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && graph.FrameData.cameraData is { drawsOverOthers: false, camera.orthographic: false }
        && m_mat.Exists()
        && VolumeManager.stack.GetComponent<GTAO>().IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(PassName, InjectPoint.RenderGTAO, setUp, render);

    void SetUp(PassSetUpContext ctx, ref GTAOData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        data.horizonSearchIntegrateTex = ctx.graph.CreateInternalTexture(
            "HorizonSearchIntegrateTexture",
            NBRPRenderUtils.GetDescription(camera, GraphicsFormat.R8G8B8A8_UNorm, 0.5f),
            ctx.pass
        );
        data.ambientOcclusionTex = ctx.graph.CreateInternalTexture(
            RTNameConst.AmbientOcclusionTexture,
            NBRPRenderUtils.GetDescription(camera, GraphicsFormat.R8_UNorm, 0.5f),
            ctx.pass
        );
        data.depthTexture = ctx.pass.InputTexture(RTNameConst.DepthBuffer);
        if (m_useNormalBuffer && ctx.graph.HasRenderPass(RenderPassNameConst.GBufferPass))
            data.normalTexture = ctx.pass.InputTexture(RTNameConst.GBufferNormalMetallicSmoothness);
        LightingInputs.DeclareShadows(ctx);
        LightingInputs.DeclareSkylight(ctx);
        data.output = ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.Uniform);
        // Only this type of fog has been drawn at this point.
        data.isInFog = ctx.graph.HasRenderPass(RenderPassNameConst.FogPass);
    }

    void Render(PassRenderContext ctx, ref GTAOData data)
    {
        ReadVolumeSettings();
        SetMaterialProperties(m_mat!, ctx.graph.FrameData.cameraData);
        m_mat!.SetKeyword(UseNormalBuffer, data.normalTexture is not null);
        m_mat.SetKeyword(NBRPShaderKeywords.InFog, data.isInFog);
        LightingInputs.SetSkylightKeyword(ctx);
        Params search = ctx.pass.GetParam().Add(depth, data.depthTexture);
        if (data.normalTexture is not null)
            search.Add(normal, data.normalTexture);
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, 0, data.horizonSearchIntegrateTex, search);
        Params integration = ctx
            .pass.GetParam()
            .Add(
                ShaderPropertyID._AmbientOcclusionParam,
                new Vector4(0f, 0f, 0f, m_DirectLightingStrength > 0f ? m_DirectLightingStrength : 0f)
            )
            .Add(aoInput, data.horizonSearchIntegrateTex);
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, 1, data.ambientOcclusionTex, integration);
        Params result = ctx.pass.GetParam().Add(occlusion, data.ambientOcclusionTex);
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, 2, data.output, result, needLoadRT: true);
    }

    void ReadVolumeSettings()
    {
        GTAO settings = VolumeManager.stack.GetComponent<GTAO>();
        AmbientOcclusionFadeRadius = settings.FadeRadius.value;
        AmbientOcclusionFadeDistance = settings.FadeDistance.value;
        AmbientOcclusionIntensity = settings.Intensity.value * settings.Enable.blendFactor;
        AmbientOcclusionPower = settings.Power.value;
    }

    void SetMaterialProperties(Material material, CameraData camera)
    {
        float width = camera.pixelWidth;
        float height = camera.pixelHeight;
        float fadeRadius = MathF.Max(AmbientOcclusionFadeRadius, 1f);
        float angle = MathF.PI / NumAngles;
        float scaleX = camera.NoJitterProjectMatrix.m00;
        float scaleY = scaleX * width / height;
        material.SetVector("BufferSizeAndInvSize", new(width * 0.5f, height * 0.5f, 2f / width, 2f / height));
        material.SetVector(
            "FadeRadiusMulAdd_FadeDistance_AttenFactor",
            new(
                1f / fadeRadius,
                -(AmbientOcclusionFadeDistance - fadeRadius) / fadeRadius,
                AmbientOcclusionFadeDistance,
                2f / (FalloffEnd * FalloffEnd)
            )
        );
        material.SetVector(
            "WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness",
            new(FalloffEnd * height * camera.ProjectionMatrix.m00, MathF.Sin(angle), MathF.Cos(angle), ThicknessBlend)
        );
        material.SetVector("ScreenToViewSpace", new(2f / scaleX, -2f / scaleY, -1f / scaleX, 1f / scaleY));
        material.SetVector(
            "Power_Intensity_ScreenPixelsToSearch",
            new(AmbientOcclusionPower * 0.5f, AmbientOcclusionIntensity, 0f, 0f)
        );
        // With TAA, use different directions in each frame, which are then averaged.
        material.SetVector(noise, new(camera.taaSampleIndex * 23, camera.taaSampleIndex * 37, 0f, 0f));
    }

    struct GTAOData
    {
        public ResourceProxy ambientOcclusionTex;
        public ResourceProxy horizonSearchIntegrateTex;
        public ResourceProxy depthTexture;
        public ResourceProxy? normalTexture;
        public ResourceProxy output;
        public bool isInFog;
    }
}
