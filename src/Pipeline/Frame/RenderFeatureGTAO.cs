using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Darkens corners and creases that little light of the sky reaches, and the ground right under things. Around each place it looks in a few
/// directions how far the surroundings rise above the surface.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureGTAO : INBRPRenderFeature
{
    const string PassName = "GTAO";
    const string UseNormalBuffer = "USE_NORMALBUFFER";

    static readonly int m_depth = Shader.PropertyToID("GTAOSceneDepthTexture");
    static readonly int m_AOInput = Shader.PropertyToID("AOInputTexture");
    static readonly int m_normal = Shader.PropertyToID("NormalTexture");
    static readonly int occlusion = Shader.PropertyToID(RTNameConst.AmbientOcclusionTexture);
    static readonly int noise = Shader.PropertyToID("_NoiseOffset");

    readonly SetUpFunc<GTAOData> setUp;
    readonly RenderFunc<GTAOData> render;

    /// <summary>Passes: how much of the sky is hidden, the mean of neighbours, darkening the picture.</summary>
    public Material? m_mat;

    /// <summary>How much the sun's light counts, which is not darkened; 0 darkens things in the sun as well.</summary>
    public float m_DirectLightingStrength = 1f;

    // What the volumes say, in each frame.
    public float AmbientOcclusionFadeRadius = 50f;
    public float AmbientOcclusionFadeDistance = 80f;
    public float AmbientOcclusionPower = 0.02f;
    public float AmbientOcclusionIntensity = 0.5f;

    /// <summary>What is farther away from a place hides no light from it.</summary>
    public float FalloffEnd = 2f;

    /// <summary>In how many planes through the line of sight the surroundings are looked at.</summary>
    public float NumAngles = 2f;

    /// <summary>How much light passes behind things, which are thought to be thin.</summary>
    public float ThicknessBlend = 0.75f;

    /// <summary>The deferred path knows the surfaces' directions; otherwise they are worked out from the depth.</summary>
    public bool m_useNormalBuffer;

    public RenderFeatureGTAO() => (setUp, render) = (SetUp, Render);

    /// <summary>The shader reckons with perspective.</summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && graph.FrameData.cameraData is { drawsOver: false, camera.orthographic: false }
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
        LitInputs.DeclareShadows(ctx);
        LitInputs.DeclareSkylight(ctx);
        data.output = ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.Uniform);
        // All other fogs are drawn later.
        data.isInFog = ctx.graph.HasRenderPass(RenderPassNameConst.FogPass);
    }

    void Render(PassRenderContext ctx, ref GTAOData data)
    {
        ReadVolumes();
        WriteValues(m_mat!, ctx.graph.FrameData.cameraData);
        m_mat!.SetKeyword(UseNormalBuffer, data.normalTexture is not null);
        m_mat.SetKeyword(NBRPShaderKeywords.InFog, data.isInFog);
        LitInputs.SetSkylightKeyword(ctx);
        Params search = ctx.pass.GetParam().Add(m_depth, data.depthTexture);
        if (data.normalTexture is not null)
            search.Add(m_normal, data.normalTexture);
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, 0, data.horizonSearchIntegrateTex, search);
        Params integration = ctx
            .pass.GetParam()
            .Add(
                ShaderPropertyID._AmbientOcclusionParam,
                new Vector4(0f, 0f, 0f, m_DirectLightingStrength > 0f ? m_DirectLightingStrength : 0f)
            )
            .Add(m_AOInput, data.horizonSearchIntegrateTex);
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, 1, data.ambientOcclusionTex, integration);
        Params result = ctx.pass.GetParam().Add(occlusion, data.ambientOcclusionTex);
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, 2, data.output, result, needLoadRT: true);
    }

    void ReadVolumes()
    {
        GTAO settings = VolumeManager.stack.GetComponent<GTAO>();
        AmbientOcclusionFadeRadius = settings.FadeRadius.value;
        AmbientOcclusionFadeDistance = settings.FadeDistance.value;
        AmbientOcclusionIntensity = settings.Intensity.value * settings.Enable.share;
        AmbientOcclusionPower = settings.Power.value;
    }

    void WriteValues(Material material, CameraData camera)
    {
        float width = camera.pixelWidth;
        float height = camera.pixelHeight;
        float fade = MathF.Max(AmbientOcclusionFadeRadius, 1f);
        float angle = MathF.PI / NumAngles;
        float wide = camera.NoJitterProjectMatrix.m00;
        float high = wide * width / height;
        material.SetVector("BufferSizeAndInvSize", new(width * 0.5f, height * 0.5f, 2f / width, 2f / height));
        material.SetVector(
            "FadeRadiusMulAdd_FadeDistance_AttenFactor",
            new(
                1f / fade,
                -(AmbientOcclusionFadeDistance - fade) / fade,
                AmbientOcclusionFadeDistance,
                2f / (FalloffEnd * FalloffEnd)
            )
        );
        material.SetVector(
            "WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness",
            new(FalloffEnd * height * camera.ProjectionMatrix.m00, MathF.Sin(angle), MathF.Cos(angle), ThicknessBlend)
        );
        material.SetVector("ScreenToViewSpace", new(2f / wide, -2f / high, -1f / wide, 1f / high));
        material.SetVector(
            "Power_Intensity_ScreenPixelsToSearch",
            new(AmbientOcclusionPower * 0.5f, AmbientOcclusionIntensity, 0f, 0f)
        );
        // Smoothed over several frames, the directions of all of them count.
        material.SetVector(noise, new(camera.smoothingSample * 23, camera.smoothingSample * 37, 0f, 0f));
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
