/*
 * Times the processor work of an NBRPRenderGraph frame while the driver discards the drawing. Run
 * creates a window, device and camera, then times a closure that renders one frame with
 * ChainedPasses as the only feature. AddRenderPasses registers the passes with two callbacks each,
 * and SetUp declares the textures that a pass reads and writes. SetUp and AddRenderPasses share no
 * loop variable, so they agree on a pass only through its index and the static name arrays.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// Measures the overhead of the render graph: a frame with 30 passes whose inputs and outputs are typical, but which draw
/// nothing. Mesa's no-op driver ignores all calls.
/// </summary>
sealed partial class RenderGraph : Benchmark
{
    const int Passes = 30;

    public override void Run()
    {
        // This must come before Device.Start, since the driver reads the variable when it is
        // loaded.
        setenv("GALLIUM_NOOP", "true", 1);
        MainThread.Claim();
        using var window = new Window("graph", 64, 64, offscreen: true);
        Device.Start(window);
        var camera = (Camera)new SceneObject("Camera").AddComponent(typeof(Camera));
        // The frame data, configuration, graph and command buffer are created once, so the
        // measured bytes are only those that a repeated frame allocates.
        var data = new NBRPRenderingData();
        data.cameraData.camera = camera;
        data.cameraData.targetDesc = new(64, 64) { colorFormat = GraphicsFormat.R16G16B16A16_SFloat };
        var config = new NBRPRenderConfig { m_RendererFeatures = [new ChainedPasses()] };
        var graph = new NBRPRenderGraph();
        var commands = new CommandBuffer();
        var context = new RenderContext();
        var (time, bytes) = Measure(
            () =>
            {
                data.frameCount++;
                graph.SetUpPersistentResource(RenderTargetId.CameraTarget);
                graph.Render(context, commands, data, config);
                // The buffer is reused, so without this the commands of earlier frames would pile
                // up in it.
                commands.Clear();
            },
            callsPerRound: 2000
        );
        // The time is in nanoseconds, so dividing by 1e6 gives milliseconds: 80,000 ns is reported
        // as 0.08 ms.
        Report($"frame time of {Passes} passes", time / 1e6, "ms", 0.1);
        Report("    managed memory", bytes, "bytes per frame", 0);
    }

    /// <summary>
    /// The C function is called directly because Environment.SetEnvironmentVariable on Unix does
    /// not change the environment that native libraries see.
    /// </summary>
    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int setenv(string name, string value, int overwrite);

    /// <summary>
    /// Adds passes that read the outputs of the two previous passes, write depth and color, and have an internal texture.
    /// </summary>
    sealed class ChainedPasses : INBRPRenderFeature
    {
        /// <summary>
        /// The names are built once, because formatting them in each frame would count as managed
        /// memory, for which the goal is 0. This field must stay above internalNames, as static
        /// initializers run in textual order.
        /// </summary>
        static readonly string[] passNames = [.. Enumerable.Range(0, Passes).Select(i => $"Pass {i}")];
        static readonly string[] internalNames = [.. passNames.Select(name => name + " internal")];
        static readonly int input = Shader.PropertyToID("_Input");
        static readonly int otherInput = Shader.PropertyToID("_OtherInput");

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
        {
            for (int i = 0; i < Passes; i++)
            {
                using NBRPRenderPassBuilder builder = graph.AddRenderPass<PassData>(passNames[i], i * 100);
                // Static lambdas capture nothing, so their delegates are cached and do not
                // allocate for each pass.
                builder.SetSetUpFunc<PassData>(static (ctx, ref data) => SetUp(ctx, ref data));
                builder.SetRenderFunc<PassData>(static (ctx, ref data) => ctx.SetGlobalTexture(data.InternalTexture, input));
            }
        }

        static void SetUp(PassSetUpContext ctx, ref PassData data)
        {
            NBRPRenderGraph graph = ctx.graph;
            // The callback cannot capture the loop index, so it derives it from the graph's count:
            // a count of 1 gives pass 0, and a count of 30 gives the last pass.
            int i = graph.GetTempCount() - 1;
            if (i == 0)
                graph.CreateTexture("Depth", graph.GetDepthDescription());
            // Pass 5 reads "Pass 4" as _Input and "Pass 3" as _OtherInput. Pass 0 has no input and
            // pass 1 only the first, which also keeps the array indices from being negative.
            if (i > 0)
                ctx.pass.InputTexture(passNames[i - 1], input);
            if (i > 1)
                ctx.pass.InputTexture(passNames[i - 2], otherInput);
            data.InternalTexture = graph.CreateInternalTexture(internalNames[i], graph.GetDescription(0.5f), ctx.pass);
            ctx.pass.OutputTexture(graph.CreateTexture(passNames[i], graph.GetDescription()), NBRPTextureUsage.ColorBuffer);
            ctx.pass.OutputTextureAsDepth("Depth");
            if (i == Passes - 1)
                ctx.pass.OutputTexture(RTNameConst.BackBuffer, NBRPTextureUsage.Uniform);
        }

        struct PassData
        {
            public ResourceProxy InternalTexture;
        }
    }
}
