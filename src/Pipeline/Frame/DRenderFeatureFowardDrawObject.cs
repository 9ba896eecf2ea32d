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
    const double MaxShellOffset = 0.79;

    static readonly int furOffset = Shader.PropertyToID("_FurOffset");

    static readonly string[] defaultTagNames =
    [
        "DepthOnlyAdd",
        "UniversalForwardOnly",
        "SRPDefaultUnlit",
        "UniversalForward",
        "UniversalForwardAdd",
    ];

    /// <summary>The default shader passes with which objects are drawn.</summary>
    [NoVAzaviz]
    public static readonly ShaderTagId[] tags = [.. defaultTagNames.Select(name => new ShaderTagId(name))];

    ShaderTagId[] opaqueTags = [];
    ShaderTagId[] transparentTags = [];

    readonly RenderFunc<DummyData> renderOpaque;
    readonly RenderFunc<DummyData> renderTransparent;
    readonly List<SceneObject> furObjects = [];

    /// <summary>The layers whose opaque objects are still drawn while <see cref="DRenderFeatureDissolve"/> is active.</summary>
    public LayerMask m_IgnoreLayer;

    /// <summary>The number of fur layers for the full length of the fur. 0 and 1 draw no fur.</summary>
    public int m_FurDrawCount;

    public DRenderFeatureFowardDrawObject()
    {
        (renderOpaque, renderTransparent) = (RenderOpaque, RenderTransparent);
        needRenderedTags = defaultTagNames;
    }

    /// <summary>
    /// Gets or sets the names of the shader passes with which objects are drawn. On the deferred path, this list only applies
    /// to transparent objects.
    /// </summary>
    public string[] needRenderedTags
    {
        get;
        set
        {
            field = value;
            IEnumerable<ShaderTagId> selectedTags = value.Select(name => new ShaderTagId(name));
            opaqueTags = [.. selectedTags, RPDebugShaderTags._AlphaTest];
            transparentTags = [.. selectedTags, NBRPShaderTags._TransparentRWDepth];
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
        FilteringSettings filtering = NBRPRenderUtils.GetOpaqueFilter(ctx.graph);
        if (ctx.graph.HasActiveRenderFeature<DRenderFeatureDissolve>())
            filtering.layerMask &= m_IgnoreLayer.value;
        ctx.context.DrawSceneRenderers(
            frame.cullResult,
            NBRPRenderUtils.CreateDrawingSettings(
                ForwardPasses.GetOpaquePasses(ctx, opaqueTags),
                frame,
                SortingCriteria.CommonOpaque
            ),
            filtering
        );
    }

    void RenderTransparent(PassRenderContext ctx, ref DummyData data)
    {
        ForwardPasses.BeginTransparent(ctx);
        ctx.context.DrawSceneRenderers(
            ctx.graph.FrameData.cullResult,
            ForwardPasses.CreateTransparentSettings(ctx, transparentTags),
            NBRPRenderUtils.GetTransparentFilter(ctx.graph)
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
        furObjects.Clear();
        SceneObject.FindAllWithTag(FurTag, furObjects);
        if (furObjects.Count == 0)
            return;
        // These renderers are drawn directly, without culling, so apply the layer masks here.
        LayerMask layers =
            NBRPRenderUtils.GetOpaqueFilter(ctx.graph).layerMask & ctx.graph.FrameData.cameraData.camera.cullingMask.value;
        long shellCount = Math.Min(m_FurDrawCount, Limits.FurLayers.Maximum);
        for (int shell = 1; (float)shell / shellCount is var offset && offset < MaxShellOffset; shell++)
        {
            ctx.cmd.SetGlobalFloat(furOffset, offset);
            foreach (SceneObject furObject in furObjects)
                DrawFurShell(ctx.cmd, furObject, layers);
        }
        // Reset the offset, because the skin is drawn as a normal object.
        ctx.cmd.SetGlobalFloat(furOffset, 0f);
    }

    static void DrawFurShell(CommandBuffer cmd, SceneObject furObject, LayerMask layers)
    {
        foreach (Renderer renderer in furObject.GetComponentsInChildren<Renderer>())
        {
            if (!renderer.isActiveAndEnabled || !layers.Contains(renderer.sceneObject.layer))
                continue;
            Material?[] materials = renderer.sharedMaterials;
            for (int i = 0; i < materials.Length; i++)
                if (materials[i].Exists())
                    cmd.DrawRenderer(renderer, materials[i]!, i, 0);
        }
    }
}
