using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws and lights the objects of the scene. Unlike <see cref="RenderFeatureFowardDrawObject"/>, it also draws additional shader
/// passes of the game's materials, and fur.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureFowardDrawObject : INBRPRenderFeature
{
    const string FurTag = "Fur";

    /// <summary>The fraction of the fur length beyond which the fur is too thin to be visible.</summary>
    const double LastShell = 0.79;

    static readonly int furOffset = Shader.PropertyToID("_FurOffset");

    static readonly string[] usualTags =
    [
        "DepthOnlyAdd",
        "UniversalForwardOnly",
        "SRPDefaultUnlit",
        "UniversalForward",
        "UniversalForwardAdd",
    ];

    /// <summary>The default shader passes with which objects are drawn.</summary>
    [NoVAzaviz]
    public static readonly ShaderTagId[] tags = [.. usualTags.Select(name => new ShaderTagId(name))];

    ShaderTagId[] opaqueTags = [];
    ShaderTagId[] transparentTags = [];

    readonly RenderFunc<DummyData> renderOpaque;
    readonly RenderFunc<DummyData> renderTransparent;
    readonly List<SceneObject> furry = [];

    /// <summary>The layers whose opaque objects are still drawn while <see cref="DRenderFeatureDissolve"/> is active.</summary>
    public LayerMask m_IgnoreLayer;

    /// <summary>The number of fur layers for the full length of the fur. 0 and 1 draw no fur.</summary>
    public int m_FurDrawCount;

    public DRenderFeatureFowardDrawObject()
    {
        (renderOpaque, renderTransparent) = (RenderOpaque, RenderTransparent);
        needRenderedTags = usualTags;
    }

    /// <summary>Gets or sets the names of the shader passes with which objects are drawn.</summary>
    public string[] needRenderedTags
    {
        get;
        set
        {
            field = value;
            IEnumerable<ShaderTagId> chosen = value.Select(name => new ShaderTagId(name));
            opaqueTags = [.. chosen, RPDebugShaderTags._AlphaTest];
            transparentTags = [.. chosen, NBRPShaderTags._TransparentRWDepth];
        }
    }

    public static FilteringSettings transFiltering => new(RenderQueueRange.transparent);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass(
            RenderPassNameConst.FowardOpaquePass,
            InjectPoint.RenderFowardOpaque,
            ForwardPasses.SetUpOpaque,
            renderOpaque
        );
        graph.AddRenderPass(
            RenderPassNameConst.FowardTransparentPass,
            InjectPoint.RenderFowardTransparent,
            ForwardPasses.SetUpTransparent,
            renderTransparent
        );
    }

    void RenderOpaque(PassRenderContext ctx, ref DummyData data)
    {
        ForwardPasses.BeginOpaque(ctx);
        NBRPRenderingData frame = ctx.graph.FrameData;
        FilteringSettings filtering = NBRPRenderUtils.ShownOpaque(ctx.graph);
        if (ctx.graph.HasActiveRenderFeature<DRenderFeatureDissolve>())
            filtering.layerMask &= m_IgnoreLayer.value;
        ctx.context.DrawSceneRenderers(
            frame.cullResult,
            NBRPRenderUtils.CreateDrawingSettings(ForwardPasses.OfOpaque(ctx, opaqueTags), frame, SortingCriteria.CommonOpaque),
            filtering
        );
    }

    void RenderTransparent(PassRenderContext ctx, ref DummyData data)
    {
        ForwardPasses.BeginTransparent(ctx);
        ctx.context.DrawSceneRenderers(
            ctx.graph.FrameData.cullResult,
            ForwardPasses.OfTransparent(ctx, transparentTags),
            NBRPRenderUtils.ShownTransparent(ctx.graph)
        );
        DoRenderFurFeature(ctx);
        ForwardPasses.EndTransparent(ctx);
    }

    /// <summary>
    /// Draws all objects tagged "Fur" several times. Each layer is larger than the previous one and has fewer hairs.
    /// </summary>
    public void DoRenderFurFeature(PassRenderContext ctx)
    {
        if (m_FurDrawCount < 1)
            return;
        furry.Clear();
        SceneObject.FindAllWithTag(FurTag, furry);
        if (furry.Count == 0)
            return;
        // These renderers are drawn directly, without culling, so apply the layer masks here.
        LayerMask layers =
            NBRPRenderUtils.ShownOpaque(ctx.graph).layerMask & ctx.graph.FrameData.cameraData.camera.cullingMask.value;
        long shells = Math.Min(m_FurDrawCount, Limits.FurLayers.Most);
        for (int shell = 1; (float)shell / shells is var offset && offset < LastShell; shell++)
        {
            ctx.cmd.SetGlobalFloat(furOffset, offset);
            foreach (SceneObject thing in furry)
                DrawCoats(ctx.cmd, thing, layers);
        }
        // Reset the offset, because the skin is drawn as a normal object.
        ctx.cmd.SetGlobalFloat(furOffset, 0f);
    }

    static void DrawCoats(CommandBuffer cmd, SceneObject thing, LayerMask layers)
    {
        foreach (Renderer coat in thing.GetComponentsInChildren<Renderer>())
        {
            if (!coat.isActiveAndEnabled || !layers.Contains(coat.sceneObject.layer))
                continue;
            Material?[] materials = coat.sharedMaterials;
            for (int i = 0; i < materials.Length; i++)
                if (materials[i].Exists())
                    cmd.DrawRenderer(coat, materials[i]!, i, 0);
        }
    }
}
