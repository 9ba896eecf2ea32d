/*
 * Features that record their notifications are added to the configuration, and passes that fail on
 * purpose are added to the graph. The tests then compare the recorded calls, the executed passes
 * and the logged problem over several frames. Repeated frames matter here, because notifications
 * and log entries depend on what happened in the frame before.
 */
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

/// <summary>
/// Tests how render features take part in a camera's frames, and how the graph handles exceptions during a frame.
/// </summary>
public class FeatureTests : GraphTest
{
    [Fact]
    public void FeatureIsNotifiedOfActivationChanges()
    {
        // Both features have the same name but are distinct.
        var first = new RecordingFeature { name = "same" };
        var second = new OtherRecordingFeature { name = "same", QualityEnable = false };
        config.m_RendererFeatures.AddRange([null, first, second]);
        // By frame, the calls are "on" and "passes", then "passes", then "off", then none, then
        // "on" and "passes". Only a change leads to a notification.
        foreach (bool isEnabled in new[] { true, true, false, false, true })
        {
            first.Enable = isEnabled;
            Render(graph =>
            {
                Assert.Equal(isEnabled ? first : null, graph.GetActiveRenderFeature<RecordingFeature>());
                Assert.False(graph.HasActiveRenderFeature<OtherRecordingFeature>());
            });
        }
        Assert.Equal(["on", "passes", "passes", "off", "on", "passes"], first.Calls);
        // A feature that is inactive from the start is told so once, in the first frame, and not
        // again.
        Assert.Equal(["off"], second.Calls);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ExceptionAbortsFrameAndIsLoggedOnce(bool isInCommandBuffer)
    {
        List<string> executedPasses = [];
        void RenderPasses(bool fails) =>
            Render(graph =>
            {
                // The passes have no outputs, so they would be culled without AvoidCull.
                for (int i = 0; i < 3; i++)
                    graph.Add($"{i}", i, pass => pass.AvoidCull = true, ctx => RunPass(ctx, fails && ctx.pass.PassName == "1"));
            });
        RenderPasses(true);
        RenderPasses(true);
        Assert.StartsWith("Exception Caught: System.InvalidOperationException: ", TakeProblem());
        // Pass 0 ran in both frames. Pass 2 ran in neither, because the failure of pass 1 ends the
        // frame.
        Assert.Equal("00", string.Concat(executedPasses));
        RenderPasses(false);
        Assert.Equal("00012", string.Concat(executedPasses));
        Assert.Empty(graph.RenderPasses);
        // After a frame without errors, the same exception must be logged again.
        RenderPasses(true);
        Assert.StartsWith("Exception Caught: ", TakeProblem());

        void RunPass(PassRenderContext ctx, bool fails)
        {
            if (fails && !isInCommandBuffer)
                throw new InvalidOperationException("broken");
            if (fails)
                ctx.cmd.SetRenderTarget(RenderTargetId.None);
            else
                executedPasses.Add(ctx.pass.PassName);
        }
    }

    [Fact]
    public void ExceptionLeavesNoRenderState()
    {
        // The driver limits the number of open debug groups. 100 frames exceed the limit if the groups stay open.
        for (int i = 0; i < 100; i++)
        {
            // Alternate between two stack traces: JIT compilation can change the trace of an exception, too.
            Action<PassRenderContext> body = i % 2 == 0 ? Fail : ctx => Fail(ctx);
            Render(graph => graph.Add("broken", 1, pass => pass.AvoidCull = true, body));
            Device.Present();
        }
        Assert.StartsWith("Exception Caught: ", TakeProblem());
        Assert.Equal(default, StateCache.DepthBias);

        static void Fail(PassRenderContext ctx)
        {
            ctx.cmd.BeginSample("broken");
            ctx.cmd.SetGlobalDepthBias(1f, 1f);
            // Submits the commands, so the open debug group and the depth bias have reached the
            // driver when the exception is thrown.
            ctx.Execute();
            throw new InvalidOperationException("broken");
        }
    }

    [Fact]
    public void DuplicateActiveFeaturesAreRejected()
    {
        config.m_RendererFeatures.AddRange([new RecordingFeature { name = "a" }, new RecordingFeature { name = "b" }]);
        // The frame must be rejected before passes are added, so this callback must not run.
        Render(_ => Assert.Fail("no feature may add passes"));
        const string Name = nameof(RecordingFeature);
        Assert.Contains($"a ({Name}) and b ({Name}) are both active", TakeProblem());
    }

    /// <summary>
    /// Writes down the order of its notifications. The base type is a class despite its prefix,
    /// hence the overrides.
    /// </summary>
    class RecordingFeature : INBRPRenderFeature
    {
        public List<string> Calls { get; } = [];

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) => Calls.Add("passes");

        public override void OnActive(RenderContext context, CommandBuffer cmd) => Calls.Add("on");

        public override void OnDeactive(RenderContext context, CommandBuffer cmd) => Calls.Add("off");
    }

    /// <summary>
    /// A type of its own lets a test look up this feature separately and avoids a duplicate of the
    /// base type.
    /// </summary>
    sealed class OtherRecordingFeature : RecordingFeature;
}
