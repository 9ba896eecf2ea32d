using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

/// <summary>
/// The base class for tests of the render graph. It provides a camera with a target texture, and a feature whose passes the test
/// adds with <see cref="Render"/>.
/// </summary>
public abstract class GraphTest : DrawingTest
{
    protected NBRPRenderGraph graph = new();
    protected readonly NBRPRenderConfig config = new();
    protected readonly NBRPRenderingData data = new();
    protected readonly RenderTexture target;
    readonly TestFeature feature = new();
    readonly CommandBuffer commands = new();
    readonly RenderContext context = new();
    readonly SceneObject cameraObject;

    protected GraphTest()
    {
        // Fill undefined contents with a bright color, to reveal passes that depend on them.
        RenderTargets.FillUndefined = true;
        // Field initializers run before the base constructor makes this thread the main thread, so they cannot create objects.
        cameraObject = new("Camera");
        target = new(32, 32, 24, GraphicsFormat.R16G16B16A16_SFloat);
        data.cameraData.camera = (Camera)cameraObject.AddComponent(typeof(Camera));
        data.cameraData.camera.targetTexture = target;
        data.cameraData.targetDesc = new(32, 32) { colorFormat = GraphicsFormat.R16G16B16A16_SFloat };
        config.m_RendererFeatures.Add(feature);
    }

    public override void Dispose()
    {
        graph.CleanUp();
        SceneObject.DestroyImmediate(cameraObject);
        base.Dispose();
        GC.SuppressFinalize(this);
    }

    /// <summary>Renders one frame with the passes that <paramref name="addPasses"/> adds.</summary>
    protected void Render(Action<NBRPRenderGraph> addPasses)
    {
        feature.AddPasses = addPasses;
        data.frameCount++;
        graph.SetUpPersistentResource(target);
        graph.Render(context, commands, data, config);
        context.Execute(commands);
        commands.Clear();
    }

    /// <summary>A feature that adds the passes of the test.</summary>
    sealed class TestFeature : INBRPRenderFeature
    {
        public Action<NBRPRenderGraph>? AddPasses { get; set; }

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) => AddPasses!(graph);
    }
}

static class GraphTestExtensions
{
    /// <summary>Adds a pass that needs no data.</summary>
    public static void Add(
        this NBRPRenderGraph graph,
        string name,
        int injectPoint,
        Action<NBRPRenderPass> setUp,
        Action<PassRenderContext>? render = null
    )
    {
        using NBRPRenderPassBuilder builder = graph.AddRenderPass<DummyData>(name, injectPoint);
        builder.SetSetUpFunc((PassSetUpContext ctx, ref DummyData _) => setUp(ctx.pass));
        builder.SetRenderFunc((PassRenderContext ctx, ref DummyData _) => render?.Invoke(ctx));
    }
}
