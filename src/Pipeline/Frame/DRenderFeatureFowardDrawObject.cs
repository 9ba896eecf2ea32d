using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws and lights the objects of the game: as <see cref="RenderFeatureFowardDrawObject"/>, with the passes that only its materials have
/// and with fur.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureFowardDrawObject : INBRPRenderFeature
{
    const string FurTag = "Fur";

    /// <summary>Farther out than this share of its length fur is too thin to be seen.</summary>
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

    /// <summary>The passes with which objects are drawn, unless somebody chooses others.</summary>
    [NoVAzaviz]
    public static readonly ShaderTagId[] tags = [.. usualTags.Select(name => new ShaderTagId(name))];

    ShaderTagId[] opaqueTags = [];
    ShaderTagId[] transparentTags = [];

    readonly RenderFunc<DummyData> renderOpaque;
    readonly RenderFunc<DummyData> renderTransparent;
    readonly List<SceneObject> furry = [];

    /// <summary>What is drawn while <see cref="DRenderFeatureDissolve"/> is active.</summary>
    public LayerMask m_IgnoreLayer;

    /// <summary>In how many layers fur would be drawn from the skin to its tips; 0 and 1 draw none.</summary>
    public int m_FurDrawCount;

    public DRenderFeatureFowardDrawObject()
    {
        (renderOpaque, renderTransparent) = (RenderOpaque, RenderTransparent);
        needRenderedTags = usualTags;
    }

    /// <summary>The names of the passes with which objects are drawn.</summary>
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

    /// <summary>Draws whatever is tagged "Fur" again and again, each time a little larger and with fewer hairs.</summary>
    public void DoRenderFurFeature(PassRenderContext ctx)
    {
        if (m_FurDrawCount < 1)
            return;
        furry.Clear();
        SceneObject.FindAllWithTag(FurTag, furry);
        if (furry.Count == 0)
            return;
        // Nobody else asks whether the camera sees them.
        LayerMask layers =
            NBRPRenderUtils.ShownOpaque(ctx.graph).layerMask & ctx.graph.FrameData.cameraData.camera.cullingMask.value;
        long shells = Math.Min(m_FurDrawCount, Limits.FurLayers.Most);
        for (int shell = 1; (float)shell / shells is var offset && offset < LastShell; shell++)
        {
            ctx.cmd.SetGlobalFloat(furOffset, offset);
            foreach (SceneObject thing in furry)
                DrawCoats(ctx.cmd, thing, layers);
        }
        // The skin itself is drawn with the other things.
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
