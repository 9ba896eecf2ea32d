/*
 * Renders the same graph ten times and requires that the later frames allocate no managed memory.
 * The graph covers several ways of adding a pass: full-screen helpers with parameters or an input
 * texture, a pass with setup and render functions, and a builder. The lambdas and methods involved
 * are static, because a captured variable would itself allocate in each frame.
 */
using Engine;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

public class FrameMemoryTests : GraphTest
{
    static readonly Material blackMaterial = CreateMaterial(TestShaders.Full("void main() { color = vec4(0, 0, 0, 1); }"));

    [Fact]
    public void RepeatedFrameAllocatesNoManagedMemory()
    {
        long initialBytes = 0;
        for (int i = 0; i < 10; i++)
        {
            Render(AddPasses);
            // The first five frames may allocate while code is compiled and caches fill up. The
            // frames with the indices 5 to 9 are measured.
            if (i == 4)
                initialBytes = GC.GetAllocatedBytesForCurrentThread();
        }
        // The counter covers only the current thread, so allocations on other threads go
        // unnoticed.
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - initialBytes);
    }

    static void RenderNothing(PassRenderContext ctx, ref DummyData data) { }

    static void AddPasses(NBRPRenderGraph graph)
    {
        ResourceProxy texture = graph.CreateTexture("X", graph.GetDescription(), canAsPred: true);
        graph.AddFullScreenPass("draw", 1, blackMaterial, 0, texture, out Params param);
        param.Add("_Strength", new Vector4(1f, 1f, 1f, 1f)).Add("_KEYWORD", true);
        // The result of this pass is not used, so the pass is culled.
        graph.AddFullScreenPass("culled", 2, blackMaterial, 0, graph.CreateTexture("Y", graph.GetDescription()), texture);
        graph.AddRenderPass<DummyData>(
            "go on",
            3,
            static (ctx, ref _) => ctx.pass.OutputTexture("PrePassOut", default),
            RenderNothing
        );
        using NBRPRenderPassBuilder builder = graph.AddRenderPass<DummyData>("show", InjectPoint.RenderFinalBlit);
        // The builder is disposed at the end of the method, after both functions have been set.
        builder.SetSetUpFunc<DummyData>(
            static (ctx, ref _) =>
            {
                ctx.pass.InputTexture("PrePassOut", InputIDConst.SourceTexture);
                ctx.pass.OutputTexture("BackBuffer", NBRPTextureUsage.Uniform);
            }
        );
        builder.SetRenderFunc<DummyData>(
            static (ctx, ref _) =>
                ctx.pass.DoFullScreenBlit(ctx, blackMaterial, 0, ctx.pass.Outputs[0], ResourceProxy.PrePassOutProxy)
        );
    }
}
