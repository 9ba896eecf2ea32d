using Engine.Rendering;
using NimbraRenderer;

namespace EngineTests.Rendering;

/// <summary>
/// A render feature that records the names of the passes that a camera's latest frame executed. Add it to the configuration.
/// </summary>
public sealed class PassList : INBRPRenderFeature
{
    const int LastInjectPoint = 20000;

    public List<string> Names { get; } = [];

    /// <summary>The render graph of the latest frame, with its passes and the textures that persist between frames.</summary>
    public NBRPRenderGraph? Graph { get; private set; }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass<DummyData>("PassList", LastInjectPoint, SetUp, Render);

    static void SetUp(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        Graph = ctx.graph;
        Names.Clear();
        foreach (NBRPRenderPass pass in ctx.graph.RenderPasses)
            if (!pass.Culled && pass != ctx.pass)
                Names.Add(pass.PassName);
    }
}
