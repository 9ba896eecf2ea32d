/*
 * Builds small sets of passes and checks which of them run, in which order, and what they are
 * connected to. Each test calls the inherited Render, whose callback adds passes; the graph then
 * calls their set-up functions, which declare inputs and outputs, and later the render functions
 * of the passes that remain. Render functions record what ran, mostly through RecordPass. Several
 * tests render a series of frames with the same graph, because persistent textures and the stored
 * background depend on earlier frames.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

/// <summary>Tests which passes run, and in which order.</summary>
public class PassOrderTests : GraphTest
{
    /// <summary>
    /// Filled by RecordPass in execution order. The test framework creates a new instance for each
    /// case, so it starts empty.
    /// </summary>
    readonly List<string> executedPasses = [];

    [Fact]
    public void PassesAreSortedByInjectPointThenOrder()
    {
        List<string> setUp = [];
        Render(graph =>
        {
            // The passes are added out of order. Sorting by point gives a (50), b and c (both
            // 600), d (9000), and b stays before c because it was added first.
            foreach (var (name, point) in new[] { ("d", 9000), ("b", 600), ("a", 50), ("c", 600) })
                graph.Add(
                    name,
                    point,
                    pass =>
                    {
                        setUp.Add(pass.PassName);
                        pass.AvoidCull = true;
                        // This holds even in the set-up of "a", which comes first, so all passes
                        // must be registered before any is set up.
                        Assert.True(graph.HasRenderPass("d"));
                    },
                    RecordPass
                );
        });
        Assert.Equal("abcd", string.Concat(setUp));
        Assert.Equal("abcd", string.Concat(executedPasses));
    }

    // Each pass is written as its name, ":" and the texture that it reads, ">" and the texture that it writes. "!" prevents
    // culling, and "s" marks passes that also run when a stored background is shown.
    [Theory]
    [InlineData("a> b>BackBuffer", "b")]
    [InlineData("a>X b:X>BackBuffer c:X>Y", "ab")]
    [InlineData("a>X b:X>Y c:Y>BackBuffer", "abc")]
    [InlineData("a>X b:X>Y! c>BackBuffer", "abc")]
    [InlineData("a>X b>X c:X>BackBuffer", "abc")]
    [InlineData("a>X b:X>Ys c:Y>BackBuffer d>Z!", "bd", true)]
    public void PassesWithUnusedResultsAreCulled(string passes, string expectedPasses, bool overStoredBackground = false)
    {
        data.cameraData.camera.sceneObject.tag = "MainCamera";
        // With both flags set the frame shows the stored background. In the last case only b,
        // marked "s", and d, marked "!", run; a is skipped although b reads its texture, and c
        // although it writes the back buffer.
        data.addtionalCameraData.useStaticBackground = data.addtionalCameraData.hasStaticBackground = overStoredBackground;
        Render(graph =>
        {
            foreach (string description in passes.Split(' '))
                graph.Add(
                    description[..1],
                    0,
                    pass =>
                    {
                        // For "b:X>Ys" this gives ":X" and "Y", and for "a>" two empty parts,
                        // which declare nothing. Texture names must not end in "s", since the
                        // trimming would cut it off.
                        string[] parts = description[1..].TrimEnd('!', 's').Split('>');
                        if (parts[0] != "")
                            pass.InputTexture(parts[0][1..]);
                        if (parts[1] != "")
                            pass.OutputTexture(GetTexture(pass, parts[1]), NBRPTextureUsage.Uniform);
                        // Unlike in the other tests, this is usually false, so that a pass
                        // survives only if its result is needed. In "a>X b:X>Y! c>BackBuffer" the
                        // flag on b also saves a, which b reads.
                        pass.AvoidCull = description.EndsWith('!');
                        pass.StaticBackgroundMode_use = description.EndsWith('s');
                    },
                    RecordPass
                );
        });
        Assert.Equal(expectedPasses, string.Concat(executedPasses));
    }

    /// <summary>Changes that occur while a stored background is shown must be applied when the scene is rendered again.</summary>
    [Fact]
    public void SkippedPersistentTextureIsUpdatedLater()
    {
        data.cameraData.camera.sceneObject.tag = "MainCamera";
        List<bool> updates = [];
        // The hash changes to 2 in the third frame, where the pass is skipped and records nothing.
        // The fourth frame must still report the texture as new, so five frames give four entries.
        foreach (var (valuesHash, isStored) in new[] { (1, false), (1, false), (2, true), (2, false), (2, false) })
        {
            data.addtionalCameraData.useStaticBackground = data.addtionalCameraData.hasStaticBackground = isStored;
            // The set-up function assigns this and the render function reads it later in the same
            // Render call. No reader or AvoidCull is needed: writing a persistent texture keeps
            // the pass.
            bool isNew = false;
            Render(graph =>
                graph.Add(
                    "table",
                    0,
                    pass =>
                        pass.OutputTexture(graph.CreatePersistentTexture("Table", graph.GetDescription(), out isNew, valuesHash)),
                    _ => updates.Add(isNew)
                )
            );
        }
        Assert.Equal([true, false, true, false], updates);
    }

    /// <summary>
    /// The texture persists between frames, so draw calls that were skipped because their shaders were not ready would be missing
    /// permanently.
    /// </summary>
    [Fact]
    public void IncompletePersistentTextureIsRedrawn()
    {
        List<bool> updates = [];
        // The hash is 1 in each frame, so only the missing draw of frame 0 can make the texture
        // new again in frame 1. Frame 1 is complete, and frame 2 therefore reports false.
        for (int frame = 0; frame < 3; frame++)
        {
            bool isNew = false;
            Render(graph =>
                graph.Add(
                    "table",
                    0,
                    pass => pass.OutputTexture(graph.CreatePersistentTexture("Table", graph.GetDescription(), out isNew, 1)),
                    _ =>
                    {
                        // The value is recorded before the counter rises, and the counter must
                        // rise while the pass renders for the graph to connect the missing draw
                        // with this texture.
                        updates.Add(isNew);
                        DriverWarmUp.MissingDraws += frame == 0 ? 1 : 0;
                    }
                )
            );
        }
        Assert.Equal([true, true, false], updates);
    }

    [Fact]
    public void IncompleteStaticBackgroundIsRedrawn()
    {
        data.cameraData.camera.sceneObject.tag = "MainCamera";
        // Only the wish for a stored background is set here, not hasStaticBackground, so the first
        // frame has to draw it.
        data.addtionalCameraData.useStaticBackground = true;
        List<int> drawnFrames = [];
        for (int frame = 0; frame < 4; frame++)
            Render(graph =>
                graph.Add(
                    "background",
                    0,
                    pass =>
                    {
                        // The graph learns from this property which texture holds the background,
                        // so it must be set during set-up.
                        graph.StaticBackgroundBuffer = graph.CreateTexture("Stored", graph.GetDescription(), global: true);
                        pass.OutputTexture(graph.StaticBackgroundBuffer);
                    },
                    _ =>
                    {
                        // The lambda runs inside Render, so it sees the current value of the loop
                        // variable. Frame 0 is incomplete and is drawn again as frame 1; frames 2
                        // and 3 use the stored result.
                        drawnFrames.Add(frame);
                        DriverWarmUp.MissingDraws += frame == 0 ? 1 : 0;
                    }
                )
            );
        Assert.Equal([0, 1], drawnFrames);
    }

    // One pass writes A at inject point 600, another writes B at 760. The last pass reads and writes "PrePassOut".
    [Theory]
    [InlineData(true, false, "A")]
    [InlineData(true, true, "B")]
    [InlineData(false, false, null)]
    public void PrePassOutIsLatestAllowedTexture(bool allowsA, bool allowsB, string? expected)
    {
        // Both names stay null if the last pass never renders, which is the expected outcome when
        // no texture is allowed.
        string? inputName = null;
        string? outputName = null;
        Render(graph =>
        {
            graph.Add("a", 600, pass => pass.OutputTexture(Create("A", allowsA), NBRPTextureUsage.ColorBuffer));
            graph.Add("b", 760, pass => pass.OutputTexture(Create("B", allowsB), NBRPTextureUsage.ColorBuffer));
            graph.Add(
                "on",
                2000,
                pass =>
                {
                    // The name is a placeholder that the graph replaces with the latest earlier
                    // texture created with canAsPred. If only A allows it, A is chosen although B
                    // is written later.
                    pass.InputTexture("PrePassOut");
                    pass.OutputTexture("PrePassOut", NBRPTextureUsage.ColorBuffer);
                    pass.AvoidCull = true;
                },
                ctx =>
                {
                    inputName = ctx.pass.ReplaceProxy(ResourceProxy.PrePassOutProxy).Name;
                    outputName = ctx.pass.ColorBuffers.Single().handle!.Name;
                }
            );
            ResourceProxy Create(string name, bool canAsPred) =>
                graph.CreateTexture(name, graph.GetDescription(), false, canAsPred);
        });
        Assert.Equal((expected, expected), (inputName, outputName));
        if (expected is not null)
            return;
        // The two problems are taken in the order in which they were logged: first the cause,
        // which names the pass "on", then the failure of the whole set-up.
        Assert.Equal("Pass on Has PrePassOutProxy, But We Cannot Find Pred Resource To Replace IT!!", TakeProblem());
        Assert.Equal("Set Up Render Graph Error!!", TakeProblem());
    }

    [Fact]
    public void AsyncComputePassIsWaitedForOnce()
    {
        Render(graph =>
        {
            // This pass and the compute pass have no render function and so record nothing. They
            // are kept because the readers below write the back buffer and need the buffer that
            // depends on X.
            graph.Add("draw", 1, pass => pass.OutputTexture(GetTexture(pass, "X"), NBRPTextureUsage.Uniform));
            graph.Add(
                "compute",
                2,
                pass =>
                {
                    pass.AsyncCompute = true;
                    pass.InputTexture("X");
                    pass.OutputBuffer(pass.CreateComputeBuffer("Numbers", new("Numbers", 4, 4, default, default), false));
                }
            );
            for (int i = 3; i < 5; i++)
                graph.Add($"use {i}", i, SetUpReader, RecordPass);
        });
        // Only the first reader waits. After that the buffer is finished, so a second wait would
        // be superfluous.
        Assert.Equal(["use 3 after compute", "use 4"], executedPasses);

        static void SetUpReader(NBRPRenderPass pass)
        {
            pass.InputBuffer("Numbers", InputIDConst.None);
            pass.OutputTexture("BackBuffer", NBRPTextureUsage.ColorBuffer);
        }
    }

    void RecordPass(PassRenderContext ctx) =>
        executedPasses.Add(
            ctx.pass.AwaitedPass is { } awaitedPass ? $"{ctx.pass.PassName} after {awaitedPass.PassName}" : ctx.pass.PassName
        );

    /// <summary>
    /// Names must be unique within a frame, so a second writer of a texture has to fetch the
    /// existing handle. This also finds "BackBuffer", which the tests do not create.
    /// </summary>
    static ResourceProxy GetTexture(NBRPRenderPass pass, string name) =>
        pass.HandleExist(name)
            ? pass.ResM.GetHandle(name, ResourceType.Texture)
            : pass.Graph.CreateTexture(name, GraphicsFormat.None);
}
