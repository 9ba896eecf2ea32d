using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

/// <summary>Tests which passes run, and in which order.</summary>
public class PassOrderTests : GraphTest
{
    readonly List<string> ran = [];

    [Fact]
    public void PassesRunByInjectPointAndThenAsTheyWereAdded()
    {
        List<string> setUp = [];
        Render(graph =>
        {
            foreach (var (name, point) in new[] { ("d", 9000), ("b", 600), ("a", 50), ("c", 600) })
                graph.Add(
                    name,
                    point,
                    pass =>
                    {
                        setUp.Add(pass.PassName);
                        pass.AvoidCull = true;
                        Assert.True(graph.HasRenderPass("d"));
                    },
                    Note
                );
        });
        Assert.Equal("abcd", string.Concat(setUp));
        Assert.Equal("abcd", string.Concat(ran));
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
    public void PassesRunWhenTheirResultsAreNeeded(string passes, string running, bool overStoredBackground = false)
    {
        data.cameraData.camera.sceneObject.tag = "MainCamera";
        data.addtionalCameraData.useStaticBackground = data.addtionalCameraData.hasStaticBackground = overStoredBackground;
        Render(graph =>
        {
            foreach (string text in passes.Split(' '))
                graph.Add(
                    text[..1],
                    0,
                    pass =>
                    {
                        string[] parts = text[1..].TrimEnd('!', 's').Split('>');
                        if (parts[0] != "")
                            pass.InputTexture(parts[0][1..]);
                        if (parts[1] != "")
                            pass.OutputTexture(Texture(pass, parts[1]), NBRPTextureUsage.Uniform);
                        pass.AvoidCull = text.EndsWith('!');
                        pass.StaticBackgroundMode_use = text.EndsWith('s');
                    },
                    Note
                );
        });
        Assert.Equal(running, string.Concat(ran));
    }

    /// <summary>Changes that occur while a stored background is shown must be applied when the scene is rendered again.</summary>
    [Fact]
    public void ATableThatWasNotMadeInItsFrameIsMadeLater()
    {
        data.cameraData.camera.sceneObject.tag = "MainCamera";
        List<bool> made = [];
        foreach (var (values, isStored) in new[] { (1, false), (1, false), (2, true), (2, false), (2, false) })
        {
            data.addtionalCameraData.useStaticBackground = data.addtionalCameraData.hasStaticBackground = isStored;
            bool isNew = false;
            Render(graph =>
                graph.Add(
                    "table",
                    0,
                    pass => pass.OutputTexture(graph.CreateLastingTexture("Table", graph.GetDescription(), out isNew, values)),
                    _ => made.Add(isNew)
                )
            );
        }
        Assert.Equal([true, false, true, false], made);
    }

    /// <summary>
    /// The texture persists between frames, so draw calls that were skipped because their shaders were not ready would be missing
    /// permanently.
    /// </summary>
    [Fact]
    public void ATableThatWasNotDrawnWholeIsMadeAgain()
    {
        List<bool> made = [];
        for (int frame = 0; frame < 3; frame++)
        {
            bool isNew = false;
            Render(graph =>
                graph.Add(
                    "table",
                    0,
                    pass => pass.OutputTexture(graph.CreateLastingTexture("Table", graph.GetDescription(), out isNew, 1)),
                    _ =>
                    {
                        made.Add(isNew);
                        FirstDraws.Missing += frame == 0 ? 1 : 0;
                    }
                )
            );
        }
        Assert.Equal([true, true, false], made);
    }

    [Fact]
    public void AStoredBackgroundThatWasNotDrawnWholeIsMadeAgain()
    {
        data.cameraData.camera.sceneObject.tag = "MainCamera";
        data.addtionalCameraData.useStaticBackground = true;
        List<int> drawn = [];
        for (int frame = 0; frame < 4; frame++)
            Render(graph =>
                graph.Add(
                    "background",
                    0,
                    pass =>
                    {
                        graph.StaticBackgroundBuffer = graph.CreateTexture("Stored", graph.GetDescription(), global: true);
                        pass.OutputTexture(graph.StaticBackgroundBuffer);
                    },
                    _ =>
                    {
                        drawn.Add(frame);
                        FirstDraws.Missing += frame == 0 ? 1 : 0;
                    }
                )
            );
        Assert.Equal([0, 1], drawn);
    }

    // One pass writes A at inject point 600, another writes B at 760. The last pass reads and writes "PrePassOut".
    [Theory]
    [InlineData(true, false, "A")]
    [InlineData(true, true, "B")]
    [InlineData(false, false, null)]
    public void PrePassOutIsTheLatestTextureThatMayBeGoneOnWith(bool withA, bool withB, string? expected)
    {
        string? read = null;
        string? written = null;
        Render(graph =>
        {
            graph.Add("a", 600, pass => pass.OutputTexture(Create("A", withA), NBRPTextureUsage.ColorBuffer));
            graph.Add("b", 760, pass => pass.OutputTexture(Create("B", withB), NBRPTextureUsage.ColorBuffer));
            graph.Add(
                "on",
                2000,
                pass =>
                {
                    pass.InputTexture("PrePassOut");
                    pass.OutputTexture("PrePassOut", NBRPTextureUsage.ColorBuffer);
                    pass.AvoidCull = true;
                },
                ctx =>
                {
                    read = ctx.pass.ReplaceProxy(ResourceProxy.PrePassOutProxy).Name;
                    written = ctx.pass.ColorBuffers.Single().handle!.Name;
                }
            );
            ResourceProxy Create(string name, bool canAsPred) =>
                graph.CreateTexture(name, graph.GetDescription(), false, canAsPred);
        });
        Assert.Equal((expected, expected), (read, written));
        if (expected is not null)
            return;
        Assert.Equal("Pass on Has PrePassOutProxy, But We Cannot Find Pred Resource To Replace IT!!", TakeProblem());
        Assert.Equal("Set Up Render Graph Error!!", TakeProblem());
    }

    [Fact]
    public void APassThatComputesBesideTheDrawingIsWaitedForOnce()
    {
        Render(graph =>
        {
            graph.Add("draw", 1, pass => pass.OutputTexture(Texture(pass, "X"), NBRPTextureUsage.Uniform));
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
                graph.Add($"use {i}", i, Use, Note);
        });
        Assert.Equal(["use 3 after compute", "use 4"], ran);

        static void Use(NBRPRenderPass pass)
        {
            pass.InputBuffer("Numbers", InputIDConst.None);
            pass.OutputTexture("BackBuffer", NBRPTextureUsage.ColorBuffer);
        }
    }

    void Note(PassRenderContext ctx) =>
        ran.Add(ctx.pass.WaitsFor is { } first ? $"{ctx.pass.PassName} after {first.PassName}" : ctx.pass.PassName);

    static ResourceProxy Texture(NBRPRenderPass pass, string name) =>
        pass.HandleExist(name)
            ? pass.ResM.GetHandle(name, ResourceType.Texture)
            : pass.Graph.CreateTexture(name, GraphicsFormat.None);
}
