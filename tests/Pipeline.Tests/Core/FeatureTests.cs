using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

/// <summary>
/// Tests how render features take part in a camera's frames, and how the graph handles exceptions during a frame.
/// </summary>
public class FeatureTests : GraphTest
{
    [Fact]
    public void AFeatureIsToldWhenItBecomesActiveOrStopsToBe()
    {
        // Both features have the same name but are distinct.
        var first = new NotedFeature { name = "same" };
        var second = new OtherFeature { name = "same", QualityEnable = false };
        config.m_RendererFeatures.AddRange([null, first, second]);
        foreach (bool on in new[] { true, true, false, false, true })
        {
            first.Enable = on;
            Render(graph =>
            {
                Assert.Equal(on ? first : null, graph.GetActiveRenderFeature<NotedFeature>());
                Assert.False(graph.HasActiveRenderFeature<OtherFeature>());
            });
        }
        Assert.Equal(["on", "passes", "passes", "off", "on", "passes"], first.Calls);
        Assert.Equal(["off"], second.Calls);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void AFaultEndsOnlyItsFrameAndIsLoggedOnce(bool isInCommands)
    {
        List<string> ran = [];
        void Frame(bool fails) =>
            Render(graph =>
            {
                for (int i = 0; i < 3; i++)
                    graph.Add($"{i}", i, pass => pass.AvoidCull = true, ctx => Run(ctx, fails && ctx.pass.PassName == "1"));
            });
        Frame(true);
        Frame(true);
        Assert.StartsWith("Exception Caught: System.InvalidOperationException: ", TakeProblem());
        Assert.Equal("00", string.Concat(ran));
        Frame(false);
        Assert.Equal("00012", string.Concat(ran));
        Assert.Empty(graph.RenderPasses);
        Frame(true);
        Assert.StartsWith("Exception Caught: ", TakeProblem());

        void Run(PassRenderContext ctx, bool fails)
        {
            if (fails && !isInCommands)
                throw new InvalidOperationException("broken");
            if (fails)
                ctx.cmd.SetRenderTarget(RenderTargetId.None);
            else
                ran.Add(ctx.pass.PassName);
        }
    }

    [Fact]
    public void AFaultLeavesNoStateBehind()
    {
        // The driver limits the number of open debug groups. 100 frames exceed the limit if the groups stay open.
        for (int i = 0; i < 100; i++)
        {
            // Alternate between two stack traces: JIT compilation can change the trace of an exception, too.
            Action<PassRenderContext> body = i % 2 == 0 ? Break : ctx => Break(ctx);
            Render(graph => graph.Add("broken", 1, pass => pass.AvoidCull = true, body));
            Device.Present();
        }
        Assert.StartsWith("Exception Caught: ", TakeProblem());
        Assert.Equal(default, StateCache.DepthBias);

        static void Break(PassRenderContext ctx)
        {
            ctx.cmd.BeginSample("broken");
            ctx.cmd.SetGlobalDepthBias(1f, 1f);
            ctx.Execute();
            throw new InvalidOperationException("broken");
        }
    }

    [Fact]
    public void TwoActiveFeaturesOfOneClassAreRefused()
    {
        config.m_RendererFeatures.AddRange([new NotedFeature { name = "a" }, new NotedFeature { name = "b" }]);
        Render(_ => Assert.Fail("no feature may add passes"));
        const string Name = nameof(NotedFeature);
        Assert.Contains($"a ({Name}) and b ({Name}) are both active", TakeProblem());
    }

    class NotedFeature : INBRPRenderFeature
    {
        public List<string> Calls { get; } = [];

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) => Calls.Add("passes");

        public override void OnActive(RenderContext context, CommandBuffer cmd) => Calls.Add("on");

        public override void OnDeactive(RenderContext context, CommandBuffer cmd) => Calls.Add("off");
    }

    sealed class OtherFeature : NotedFeature;
}
