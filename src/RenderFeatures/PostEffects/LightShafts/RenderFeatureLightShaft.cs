/*
 * Adds up to two render graph passes, one for bloom shafts and one for fog occlusion, which share
 * the same scheme. AddRenderPasses asks FindLight where the light lies on screen and skips a pass
 * whose light has strength 0. The graph then runs a setup method that stores texture handles in a
 * ShaftData, and a render method that reads them. Rendering extracts a mask into a reduced
 * texture, lets Blur smear it towards the light, and writes the output from the blurred result.
 * FindLight runs again while rendering, so m_FakeCameraDir has to keep its value between the two
 * calls.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders light shafts that extend from bright areas away from the sun, and the occlusion texture with which the fog shows
/// shadows of objects. Both require that the camera faces the sun.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureLightShaft : INBRPRenderFeaturePostEffect
{
    const string BloomPass = "LightShaftBloom";
    const string OcclusionPass = "LightShaftOcclusion";
    /// <summary>
    /// The render command buffer switches this keyword by its literal name, so the spelling must
    /// match the shader's.
    /// </summary>
    const string UseHeight = "LightShaftUesHeight";
    /// <summary>
    /// A direction has no viewport position, so FindLight projects a point this far along it from
    /// the camera.
    /// </summary>
    const float LightDistance = 2e7f;

    /// <summary>
    /// The distance outside the frame at which the sun causes no more light shafts, as a fraction of the frame size.
    /// </summary>
    const float Margin = 0.5f;

    /// <summary>
    /// The two effects fill this vector differently: bloom puts its scale in y, occlusion puts its
    /// range in x and its darkness in w.
    /// </summary>
    static readonly int parameters = Shader.PropertyToID("LightShaftParameters");
    static readonly int origin = Shader.PropertyToID("TextureSpaceBlurOrigin");
    static readonly int radialBlur = Shader.PropertyToID("RadialBlurParameters");
    static readonly int LSSourceTex = Shader.PropertyToID("_LSSourceTex");
    static readonly int TermSourceTex = Shader.PropertyToID("_TermSourceTex");
    static readonly int OriginColorTex = Shader.PropertyToID("OriginColorTex");
    static readonly int BloomBluredTex = Shader.PropertyToID("BloomBluredTex");

    /// <summary>
    /// The delegates are created once in the constructor, because converting an instance method at
    /// each AddRenderPass call would allocate a new one.
    /// </summary>
    readonly RenderFunc<ShaftData> renderBloom;
    readonly RenderFunc<ShaftData> renderOcclusion;

    /// <summary>The material with three passes: bright areas, radial blur, and combining the result with the frame.</summary>
    public Material? m_BloomMat;

    /// <summary>The material with four passes: lit areas, radial blur, an unused pass, and the result.</summary>
    public Material? m_OcclusionMat;

    /// <summary>
    /// The direction to the light if the main light is not used. It is overwritten by
    /// <see cref="LightShaftOcclusion.FakelightDirection"/>.
    /// </summary>
    public Vector3 m_FakeCameraDir = Vector3.one;

    public RenderFeatureLightShaft() => (renderBloom, renderOcclusion) = (RenderBloom, RenderOcclusion);

    /// <summary>
    /// The volume is looked up on each access instead of being cached, so the values come from the
    /// stack that is current at that moment.
    /// </summary>
    static LightShaftBloom BloomVolume => VolumeManager.stack.GetComponent<LightShaftBloom>();
    static LightShaftOcclusion OcclusionVolume => VolumeManager.stack.GetComponent<LightShaftOcclusion>();

    /// <summary>
    /// Both materials must exist even if only one effect is on; the render methods rely on this and
    /// do not check for null.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        m_BloomMat.Exists()
        && m_OcclusionMat.Exists()
        && base.IsActive(graph)
        && (BloomVolume.IsActive() || OcclusionVolume.IsActive());

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (BloomVolume.IsActive() && FindLight(graph.FrameData, useMainLight: true).strength > 0f)
            graph.AddRenderPass(BloomPass, (int)PostEffectInjectPoint.RenderLightShaftBloom, SetUpBloom, renderBloom);
        if (!OcclusionVolume.IsActive())
            return;
        // This must come before the FindLight call below, which reads the field when the main
        // light is not used.
        if (!OcclusionVolume.UseMainLightDirection.value)
            m_FakeCameraDir = OcclusionVolume.FakelightDirection.value;
        if (FindLight(graph.FrameData, OcclusionVolume.UseMainLightDirection.value).strength > 0f)
            graph.AddRenderPass(OcclusionPass, InjectPoint.RenderLightShaftOcclusion, SetUpOcclusion, renderOcclusion);
    }

    /// <summary>
    /// Returns the screen position of the light and its strength from 0 to 1. The strength is 0 if the light is behind the
    /// camera.
    /// </summary>
    (Vector2 position, float strength) FindLight(NBRPRenderingData frame, bool useMainLight)
    {
        // A negative index means that there is no main light, and indexing visibleLights with it
        // would fail. The position returned with strength 0 is only a placeholder.
        if (useMainLight && frame.lightData.mainLightIndex < 0)
            return (Vector2.one, 0f);
        // Column 2 of the matrix is the light's forward axis, along which it shines, so the
        // negated axis points to the light.
        Vector3 toLight = useMainLight
            ? -(Vector3)frame.lightData.visibleLights[frame.lightData.mainLightIndex].localToWorldMatrix.GetColumn(2)
            : m_FakeCameraDir.normalized;
        Camera camera = frame.cameraData.camera;
        // Perspective projection mirrors points behind the camera into plausible viewport
        // positions, so they have to be rejected before projecting.
        if (Vector3.Dot(toLight, camera.transform.forward) <= 0f)
            return (Vector2.one, 0f);
        Vector3 screenPosition = camera.WorldToViewportPoint(camera.transform.position + toLight * LightDistance);
        // Viewport coordinates run from 0 to 1 within the frame, so the distance is negative
        // inside and the clamp gives full strength. At x = 1.25, y = 0.5 it is 0.75 - 0.5 = 0.25,
        // and the strength is 1 - 0.25 / 0.5 = 0.5. From x = 1.5 on, it is 0.
        float distanceOutside = MathF.Max(MathF.Abs(screenPosition.x - 0.5f), MathF.Abs(screenPosition.y - 0.5f)) - 0.5f;
        return (new(screenPosition.x, screenPosition.y), Mathf.Clamp01(1f - distanceOutside / Margin));
    }

    static void SetUpBloom(PassSetUpContext ctx, ref ShaftData data)
    {
        data.output = ctx.graph.CreateTexture("lightShaftOutput", ctx.graph.GetDescription(), canAsPred: true);
        ctx.pass.OutputTexture(data.output, NBRPTextureUsage.Uniform);
        // Only the mask and its blur use the reduced size; the output keeps the full size because
        // it contains the combined frame.
        TextureDesc half = ctx.graph.GetDescription(0.5f);
        data.downSample = ctx.graph.CreateInternalTexture("lightShaftBloomDownSample", half, ctx.pass);
        data.blurPing = ctx.graph.CreateInternalTexture("lightShaftBlurPing", half, ctx.pass);
        data.blurPong = ctx.graph.CreateInternalTexture("lightShaftBlurPong", half, ctx.pass);
        data.input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
    }

    void RenderBloom(PassRenderContext ctx, ref ShaftData data)
    {
        LightShaftBloom settings = BloomVolume;
        Material material = m_BloomMat!;
        (Vector2 screenPosition, float strength) = FindLight(ctx.graph.FrameData, useMainLight: true);
        Color tint = settings.BloomTint.value;
        // Scale 2, strength 0.5 and blend factor 0.5 give 0.5, so the shafts fade with both the
        // light's position and the volume's blending.
        material.SetVector(
            parameters,
            new(0f, settings.BloomScale.value * strength * settings.EnableParameter.blendFactor, 1f, 1f)
        );
        material.SetFloat("BloomMaxBrightness", settings.BloomMaxBrightness.value);
        material.SetVector("BloomTintAndThreshold", new(tint.r, tint.g, tint.b, settings.BloomThreshold.value));
        material.SetVector(origin, new(screenPosition.x, screenPosition.y, 1f, 1f));
        Params brightParams = ctx.pass.GetParam().Add(LSSourceTex, data.input);
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.downSample, brightParams);
        Blur(ctx, material, data, settings.BloomBlurNumberInOnePass.value, settings.BloomBlurStep.value);
        Params combineParams = ctx.pass.GetParam().Add(BloomBluredTex, data.blurPing).Add(OriginColorTex, data.input);
        ctx.pass.DoFullScreenBlit(ctx, material, 2, data.output, combineParams);
    }

    static void SetUpOcclusion(PassSetUpContext ctx, ref ShaftData data)
    {
        TextureDesc desc = ctx.graph.GetDescription(OcclusionVolume.OcclusionResution.value == ShaftQuality.Mid ? 0.5f : 0.25f);
        data.downSample = ctx.graph.CreateInternalTexture("lightShaftOccDownSample", desc, ctx.pass);
        data.blurPing = ctx.graph.CreateInternalTexture("lightShaftOccBlurPing", desc, ctx.pass);
        data.blurPong = ctx.graph.CreateInternalTexture("lightShaftOccBlurPong", desc, ctx.pass);
        // The shared name lets other passes find this texture, unlike the internal ones above.
        data.output = ctx.graph.CreateTexture(RTNameConst.LightShaftOcclusion, desc);
        ctx.pass.OutputTexture(data.output, NBRPTextureUsage.Uniform);
        data.input = ctx.pass.InputTexture(RTNameConst.DepthBuffer);
    }

    void RenderOcclusion(PassRenderContext ctx, ref ShaftData data)
    {
        LightShaftOcclusion settings = OcclusionVolume;
        Material material = m_OcclusionMat!;
        (Vector2 screenPosition, float strength) = FindLight(ctx.graph.FrameData, settings.UseMainLightDirection.value);
        bool usesHeight = settings.UseHeight.value;
        // The depth range is passed as a reciprocal: 0.01 becomes 100, which scales a depth of
        // 0.01 to 1. The setting's minimum of 0.001 rules out division by zero.
        float range = usesHeight ? settings.OcclusionHeightRange.value : 1f / settings.OcclusionDepthRange.value;
        // The shadows fade out while the light leaves the frame.
        float darkness = 1f - (1f - settings.OcclusionMaskDarkness.value) * strength * settings.Enable.blendFactor;
        // With OcclusionMaskDarkness 0.2, strength 0.5 and blend factor 1, darkness is 1 - 0.8 *
        // 0.5 = 0.6. At strength 0 it is 1, which means no shadow.
        material.SetVector(parameters, new(range, 1f, 1f, darkness));
        material.SetVector(origin, new(screenPosition.x, screenPosition.y, 1f, 1f));
        material.SetFloat("OcclusionDistanceDark", settings.OCclusionDistanceDark.value);
        // The keyword is set in both cases, so a value from an earlier frame cannot remain, and
        // before the blits that depend on it.
        ctx.cmd.SetKeyword(UseHeight, usesHeight);
        Params depthParams = ctx.pass.GetParam().Add(InputIDConst.DepthTexture, data.input);
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.downSample, depthParams);
        Blur(ctx, material, data, settings.BloomBlurNumberInOnePass.value, settings.BloomBlurStep.value);
        Params termParams = ctx.pass.GetParam().Add(TermSourceTex, data.blurPing);
        ctx.pass.DoFullScreenBlit(ctx, material, 3, data.output, termParams);
    }

    /// <summary>Blurs the texture towards the light in three iterations. Each one uses the result of the previous one.</summary>
    static void Blur(PassRenderContext ctx, Material material, in ShaftData data, int sampleCount, float step)
    {
        ResourceProxy source = data.downSample;
        for (int iteration = 0; iteration < 3; iteration++)
        {
            // The targets are ping, pong, ping, so no blit reads the texture it writes. Both
            // callers read blurPing afterwards; an even number of iterations would leave the
            // result in blurPong.
            ResourceProxy target = iteration == 1 ? data.blurPong : data.blurPing;
            // The iteration index and the source differ between blits that share one material, so
            // they go into each blit's own parameters.
            Params inputs = ctx
                .pass.GetParam()
                .Add(radialBlur, new Vector4(sampleCount, step, iteration, 0f))
                .Add(LSSourceTex, source);
            ctx.pass.DoFullScreenBlit(ctx, material, 1, target, inputs);
            source = target;
        }
    }

    /// <summary>
    /// Both passes use this type, but input is the frame's color for bloom and the depth buffer for
    /// occlusion.
    /// </summary>
    struct ShaftData
    {
        public ResourceProxy input;
        public ResourceProxy output;
        public ResourceProxy downSample;
        public ResourceProxy blurPing;
        public ResourceProxy blurPong;
    }
}
