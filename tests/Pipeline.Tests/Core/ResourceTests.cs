using Engine;
using NimbraRenderer;

namespace PipelineTests.Core;

/// <summary>Tests the lifetime and the reuse of the textures and buffers of a render graph.</summary>
public class ResourceTests : GraphTest
{
    static readonly TextureDesc small = new(8, 4) { colorFormat = GraphicsFormat.R8G8B8A8_UNorm };

    [Fact]
    public void ATextureServesTheNextPassOnceItsLastReaderIsDone()
    {
        Dictionary<string, RenderTexture?> seen = [];
        Render(graph =>
        {
            graph.Add("make", 1, pass => Write(pass, "X"), ctx => Look(ctx, "X"));
            // Both readers have the same inject point: the texture must not be reused after the first of them.
            graph.Add("read", 2, pass => Write(pass, "Y", reads: "X"), ctx => Look(ctx, "Y"));
            graph.Add("read too", 2, pass => Write(pass, "Z", reads: "X"), ctx => Look(ctx, "Z"));
            graph.Add("go on", 3, pass => Write(pass, "W", reads: "Y"), ctx => Look(ctx, "W"));
            graph.Add("end", 4, pass => Write(pass, "BackBuffer", reads: "Z"));
        });
        Assert.Equal(3, new[] { seen["X"], seen["Y"], seen["Z"] }.Distinct().Count());
        Assert.Same(seen["X"], seen["W"]);

        void Look(PassRenderContext ctx, string name) =>
            seen[name] = ctx.graph.Resources.GetRenderTexture(ctx.graph.Resources.GetHandle(name, ResourceType.Texture));
    }

    // The first frame creates a texture from one description, and the next frame requests the other.
    public static TheoryData<string, TextureDesc, bool> Descriptions =>
        new()
        {
            { "the same", small, true },
            { "what is only carried", small with { anisoLevel = 4, filterMode = FilterMode.Point }, true },
            {
                "the same size otherwise",
                new(16, 4) { colorFormat = small.colorFormat, scale = new(0.5f, 1f) },
                true
            },
            {
                "sides exchanged",
                new(4, 8) { colorFormat = small.colorFormat },
                false
            },
            {
                "scales exchanged",
                new(16, 2) { colorFormat = small.colorFormat, scale = new(1f, 2f) },
                false
            },
            { "samples", small with { msaaSamples = 4 }, false },
        };

    [Theory]
    [MemberData(nameof(Descriptions))]
    public void OnlyWhatIsMadeAlikeTakesAPlace(string what, TextureDesc second, bool isSame)
    {
        RenderTexture? Make(TextureDesc desc, bool global)
        {
            RenderTexture? made = null;
            Render(graph =>
                graph.Add(
                    what,
                    1,
                    pass =>
                    {
                        pass.OutputTexture(graph.CreateTexture("X", desc, global), NBRPTextureUsage.ColorBuffer);
                        pass.AvoidCull = true;
                    },
                    ctx => made = graph.Resources.GetRenderTexture(ctx.pass.Outputs[0])
                )
            );
            return made;
        }
        foreach (bool global in new[] { false, true })
        {
            RenderTexture? first = Make(small, global);
            RenderTexture? next = Make(second, global);
            Assert.Equal(isSame, first == next);
            Assert.Equal(second.filterMode, next!.filterMode);
            Assert.Equal(
                ((int)(second.width * second.scale.x), (int)(second.height * second.scale.y)),
                (next.width, next.height)
            );
        }
    }

    [Fact]
    public void APersistentBufferGrowsWithItsDescription()
    {
        foreach (int count in new[] { 4, 4, 1000 })
            Render(graph =>
                graph.Add(
                    "fill",
                    1,
                    pass =>
                        pass.OutputBuffer(pass.CreateComputeBuffer("Numbers", new("Numbers", count, 4, default, default), true)),
                    ctx => ctx.cmd.SetBufferData(ctx.pass.GetGraphicBuffer(ctx.pass.Outputs[0])!, new int[count])
                )
            );
    }

    [Fact]
    public void TexturesThatNobodyWantsAreFreed()
    {
        RenderTexture? made = null;
        Render(graph => graph.Add("make", 1, pass => Write(pass, "X"), ctx => made = Texture(ctx)));
        for (int i = 0; i < 10; i++)
            Render(_ => { });
        Assert.True(made.Exists());
        Render(_ => { });
        Assert.False(made.Exists());

        // After a change of the camera's target size, unused textures are destroyed immediately.
        Render(graph => graph.Add("make", 1, pass => Write(pass, "X"), ctx => made = Texture(ctx)));
        data.cameraData.camera.targetTexture = new(16, 16, 0);
        Render(_ => { });
        Assert.False(made.Exists());

        static RenderTexture? Texture(PassRenderContext ctx) => ctx.graph.Resources.GetRenderTexture(ctx.pass.Outputs[0]);
    }

    [Fact]
    public void NamesBelongToOneTextureOfTheFrame()
    {
        Render(graph => graph.Add("make", 1, pass => Write(pass, "X"), null));
        Render(graph => graph.Add("read", 1, pass => pass.InputTexture("X"), null));
        Assert.Contains("Can not find handle named: X", TakeProblem());
        Render(graph =>
        {
            graph.CreateTexture("X", small);
            graph.CreateTexture("X", small);
        });
        Assert.Contains("Invalid Name, X has already existed!", TakeProblem());
    }

    static void Write(NBRPRenderPass pass, string name, string? reads = null)
    {
        if (reads is not null)
            pass.InputTexture(reads);
        ResourceProxy texture = pass.HandleExist(name)
            ? pass.ResM.GetHandle(name, ResourceType.Texture)
            : pass.Graph.CreateTexture(name, small);
        pass.OutputTexture(texture, NBRPTextureUsage.ColorBuffer);
        pass.AvoidCull = true;
    }
}
