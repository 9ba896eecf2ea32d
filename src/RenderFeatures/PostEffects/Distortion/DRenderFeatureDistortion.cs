/*
 * Distorts the frame in two passes that are linked by a texture name. The mask pass draws the
 * objects of m_Layer to a texture called texName, and the combine pass looks up that name and
 * shifts the frame where the mask is set. Settings are fetched from the volume stack on each use,
 * whereas rippleDrift is static and keeps its state from frame to frame.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Distorts the background behind objects on selected layers. The objects draw the strength of the distortion to a mask
/// texture. Parts that are hidden behind other objects cause no distortion.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureDistortion : INBRPRenderFeature
{
    const string passName = "DistortionMask";
    const string texName = "DistortionMask";
    const string passCombine = "DistortionCombine";
    const string texResultName = "DistortionResult";

    static readonly int maskTexID = Shader.PropertyToID("MaskTex");
    static readonly int TimeAffectIntensityID = Shader.PropertyToID("TimeAffectIntensity");
    static readonly int DistortionTextureID = Shader.PropertyToID("DistortionTexture");
    static readonly ShaderTagId[] distortionTag = [new("UniversalForward")];

    /// <summary>
    /// Shared by all instances, and advanced each time RenderCombine runs.
    /// </summary>
    static DriftAccumulator rippleDrift;

    readonly RenderFunc<DummyData> renderMask;
    readonly RenderFunc<DistortionCombineData> renderCombine;

    /// <summary>The layers of the objects that cause distortion.</summary>
    public LayerMask m_Layer;

    /// <summary>The material that shifts "_SourceTex" where "MaskTex" is not black.</summary>
    public Material? m_Mat;

    public DRenderFeatureDistortion() => (renderMask, renderCombine) = (RenderMask, RenderCombine);

    static Distortion Settings => VolumeManager.stack.GetComponent<Distortion>();

    /// <summary>
    /// Both passes are skipped if no layer of m_Layer is visible. Layer 3, for example, is the bit
    /// with the value 8, which must be set in both masks to pass the test.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && m_Mat.Exists()
        && (graph.FrameData.visibleLayerMasks & (uint)m_Layer.value) != 0
        && Settings.IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass(passName, (int)DInjectPoint.RenderDistortionMask, SetUpMask, renderMask);
        graph.AddRenderPass(passCombine, (int)DInjectPoint.RenderDistortionCombine, SetUpCombine, renderCombine);
    }

    /// <summary>Declares the outputs of the mask pass. The mask must have the size of the depth buffer.</summary>
    static void SetUpMask(PassSetUpContext ctx, ref DummyData data)
    {
        TextureDesc desc = ctx.graph.GetDescription();
        desc.colorFormat = GraphicsFormat.R8_UNorm;
        // Zero in the mask means no shift, so areas without objects must be cleared. Only the
        // color is cleared: the scene depth has to survive, because it hides the covered parts of
        // the objects.
        ctx.pass.OutputTextureAsColor(ctx.graph.CreateTexture(texName, desc), ClearFlags.Color, Color.clear);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
    }

    /// <summary>
    /// Only shader passes with the tag UniversalForward are drawn. The with expression changes a
    /// copy, so the default filter settings stay as they are.
    /// </summary>
    void RenderMask(PassRenderContext ctx, ref DummyData data) =>
        ctx.context.DrawSceneRenderers(
            ctx.graph.FrameData.cullResult,
            NBRPRenderUtils.CreateDrawingSettings(distortionTag, ctx.graph.FrameData, SortingCriteria.CommonOpaque),
            FilteringSettings.defaultValue with
            {
                layerMask = m_Layer,
            }
        );

    static void SetUpCombine(PassSetUpContext ctx, ref DistortionCombineData data)
    {
        ctx.pass.InputTexture(texName, maskTexID);
        data.sourceProxy = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        // The result needs its own texture, because the pass samples the frame while it writes.
        data.outputProxy = ctx.graph.CreateTexture(texResultName, ctx.graph.GetDescription(), canAsPred: true);
        ctx.pass.OutputTexture(data.outputProxy, NBRPTextureUsage.Uniform);
    }

    void RenderCombine(PassRenderContext ctx, ref DistortionCombineData data)
    {
        Distortion settings = Settings;
        // The components are the speed, the strength and the current value of rippleDrift; the
        // last is unused.
        m_Mat!.SetVector(
            TimeAffectIntensityID,
            new(settings.timeaffect.value, settings.indensity.value, rippleDrift.Advance(settings.timeaffect.value), 0f)
        );
        // Black causes no offset, so a missing texture leaves the frame undistorted. Setting it
        // also replaces the texture that an earlier draw left on the material.
        Texture? texture = settings.distortionTexture.value;
        m_Mat.SetTexture(DistortionTextureID, texture.Exists() ? texture : Texture2D.blackTexture);
        ctx.pass.DoFullScreenBlit(ctx, m_Mat, 0, data.outputProxy, data.sourceProxy);
    }

    struct DistortionCombineData
    {
        public ResourceProxy sourceProxy;
        public ResourceProxy outputProxy;
    }
}
