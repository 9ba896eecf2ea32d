using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the blur of <see cref="RadialBlur"/> on the entire finished frame or only on objects on selected layers.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureRadialBlur : INBRPRenderFeature
{
    const string passName = "Radial Blur";
    const string maskpassName = "Radial Mask";
    const string texName = "RadialBlurOutput";
    const string maxTexName = "RadialMaskTex";
    const string DIRECTION = "DIRECTION";
    const string HAS_MASK = "HAS_MASK";

    /// <summary>The radius below which the blur is not rendered, because it would not be visible.</summary>
    const float MinRadius = 0.0001f;

    static readonly int paramsID = Shader.PropertyToID("_Params");
    static readonly int blurRange = Shader.PropertyToID("_BlurRange");
    static readonly int blurAreaHeight = Shader.PropertyToID("_BlurAreaHeight");
    static readonly int MaskTexture = Shader.PropertyToID("_MaskTex");

    readonly System.Random random = new();
    readonly RenderFunc<RadialBlurData> renderMask;
    readonly RenderFunc<RadialBlurData> renderBlur;

    /// <summary>The material whose first pass blurs "_SourceTex".</summary>
    public Material? m_mat;

    /// <summary>
    /// The material that draws the mask of the objects to be blurred, which are on the layers of
    /// <see cref="m_layerMaskForMaskMat"/>. Without layers, nothing is blurred. If the material is null, the entire frame is
    /// blurred.
    /// </summary>
    public Material? m_maskMat;
    public LayerMask m_layerMaskForMaskMat;

    public DRenderFeatureRadialBlur() => (renderMask, renderBlur) = (RenderMask, RenderBlur);

    static RadialBlur Settings => VolumeManager.stack.GetComponent<RadialBlur>();

    /// <summary>
    /// Returns whether the effect is active. A camera that draws into the frame of another camera does not apply the blur.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && !graph.FrameData.cameraData.drawsOverOthers && m_mat.Exists() && Settings.IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        bool hasMask = m_maskMat.Exists();
        if (MathF.Abs(Settings.BlurRadius.value) < MinRadius || hasMask && m_layerMaskForMaskMat.value == 0)
            return;
        if (hasMask)
            graph.AddRenderPass(maskpassName, (int)DInjectPoint.RenderRadialBlurMask, SetUpMask, renderMask);
        graph.AddRenderPass(passName, (int)DInjectPoint.RenderRadialBlur, SetUpBlur, renderBlur);
        graph.GetActiveRenderFeature<RenderFeatureDrawUIObject>()?.m_HasRadial = true;
    }

    /// <summary>
    /// Declares the outputs of the mask pass. The depth buffer removes the hidden parts of the blurred objects from the mask.
    /// </summary>
    static void SetUpMask(PassSetUpContext ctx, ref RadialBlurData data)
    {
        ctx.pass.OutputTextureAsColor(
            ctx.graph.CreateTexture(maxTexName, ctx.graph.GetDescription()),
            ClearFlags.Color,
            Color.clear
        );
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
    }

    void RenderMask(PassRenderContext ctx, ref RadialBlurData data)
    {
        RadialBlur settings = Settings;
        bool isDirectional = settings.mode.value == BlurMode.Direction;
        m_maskMat!.SetFloat(blurRange, isDirectional ? settings.BlurRange.value : 0f);
        m_maskMat.SetFloat(blurAreaHeight, isDirectional ? settings.BlurAreaHeight.value : 0f);
        DrawingSettings drawing = NBRPRenderUtils.CreateDrawingSettings(
            DRenderFeatureFowardDrawObject.tags,
            ctx.graph.FrameData,
            SortingCriteria.CommonOpaque
        );
        drawing.overrideMaterial = m_maskMat;
        ctx.context.DrawSceneRenderers(
            ctx.graph.FrameData.cullResult,
            drawing,
            FilteringSettings.defaultValue with
            {
                layerMask = m_layerMaskForMaskMat,
            }
        );
    }

    static void SetUpBlur(PassSetUpContext ctx, ref RadialBlurData data)
    {
        ctx.pass.SettingsHash = Settings.GetValueHash();
        data.sourceProxy = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.hasMask = ctx.graph.HasRenderPass(maskpassName);
        if (data.hasMask)
            ctx.pass.InputTexture(maxTexName, MaskTexture);
        data.outputProxy = ctx.pass.OutputTexture(ctx.graph.CreateEffectOutput(texName, ctx.pass));
    }

    void RenderBlur(PassRenderContext ctx, ref RadialBlurData data)
    {
        RadialBlur settings = Settings;
        m_mat!.SetVector(
            paramsID,
            new(settings.BlurRadius.value, settings.RadialCenterX.value, settings.RadialCenterY.value, random.NextSingle())
        );
        m_mat.SetKeyword(DIRECTION, settings.mode.value == BlurMode.Direction);
        m_mat.SetKeyword(HAS_MASK, data.hasMask);
        ctx.pass.DoFullScreenBlit(ctx, m_mat, 0, data.outputProxy, data.sourceProxy);
    }

    struct RadialBlurData
    {
        public ResourceProxy sourceProxy;
        public ResourceProxy outputProxy;
        public bool hasMask;
    }
}
