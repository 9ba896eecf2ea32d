using Engine;
using EngineTests.Rendering;
using NimbraRenderer;
using Tests;

namespace PipelineTests.Core;

/// <summary>
/// Tests passes that are merged into one on GPUs with tile memory. The test GPU runs merged passes with ordinary textures.
/// </summary>
public class MergedPassTests : GraphTest
{
    readonly NBRPRenderGraphTBDR merging = new();

    public MergedPassTests() => graph = merging;

    [Fact]
    public void OtherDevicesHaveThePlainGraph() =>
        Assert.IsType<NBRPRenderGraph>(NBRPRenderGraphFactory.Create(NBRPRenderGraphType.RenderGraphIMR));

    // Each pass is written as its name, the color texture to which it draws, and "+" if it uses the depth buffer. A leading "-"
    // forbids merging. Texture H has half the size. Pass "x" is culled because its result is not used.
    [Theory]
    [InlineData("aX+ bX+ -cX+ dX+", "ab c d")]
    [InlineData("aX+ bH+ cH+", "a bc", "Pass b Can Not Merge, For Color Desc Not Match!")]
    [InlineData("aX bX+ cX", "a bc", "Pass b Can Not Merge, For Depth Not Match!")]
    [InlineData("aX xX bY", "ab")]
    public void NeighboursWithTargetsOfOneShapeAreMerged(string passes, string groups, string? refusal = null)
    {
        string merged = "";
        using var log = new LogCapture();
        Render(graph =>
        {
            foreach (string name in new[] { "X", "Y", "H" })
                graph.CreateTexture(name, graph.GetDescription(name == "H" ? 0.5f : 1f));
            graph.CreateTexture("Depth", graph.GetDepthDescription());
            foreach (string text in passes.Split(' '))
                graph.Add(text.TrimStart('-')[..1], 0, pass => SetUp(pass, text), Look);
        });
        Assert.Equal(groups, merged);
        Assert.Equal(refusal is null ? [] : [refusal], log.All);

        void Look(PassRenderContext ctx) =>
            merged = string.Join(
                ' ',
                merging.Containers.Select(group => string.Concat(group.Passes.Select(pass => pass.PassName)))
            );
        static void SetUp(NBRPRenderPass pass, string text)
        {
            pass.CanMerge = text[0] != '-';
            pass.OutputTexture(text.Trim('-', '+')[1..], NBRPTextureUsage.ColorBuffer);
            if (text.EndsWith('+'))
                pass.OutputTextureAsDepth("Depth");
            pass.AvoidCull = pass.PassName != "x";
        }
    }

    [Fact]
    public void MergedPassesDrawWhatSinglePassesDraw()
    {
        Material red = MaterialOf(TestShaders.Full("void main() { color = vec4(uv.x, 0, 0, 1); }"));
        Material light = MaterialOf(TestShaders.Full("#include \"SubPass.glsl\"\nvoid main() { color = SubPassInput(0).grba; }"));
        bool hasSurfaceTexture = true;
        for (int i = 0; i < 2; i++)
            Render(graph =>
            {
                graph.Add(
                    "surface",
                    1,
                    pass => Draws(pass, graph.CreateTexture("Surface", graph.GetDescription())),
                    ctx => Draw(ctx, red)
                );
                graph.Add(
                    "light",
                    2,
                    pass =>
                    {
                        pass.InputTexture("Surface");
                        Draws(pass, graph.CreateTexture("Lit", graph.GetDescription()));
                    },
                    ctx =>
                    {
                        Draw(ctx, light);
                        hasSurfaceTexture = graph
                            .Resources.GetRenderTexture(graph.Resources.GetHandle("Surface", default))
                            .Exists();
                    }
                );
                graph.Add(
                    "show",
                    3,
                    pass =>
                    {
                        pass.InputTexture("Lit");
                        pass.OutputTexture("BackBuffer", NBRPTextureUsage.Uniform);
                    },
                    ctx =>
                        ctx.cmd.Blit(
                            ctx.pass.GetGraphicIdentier(ctx.pass.Inputs[0].Handle),
                            ctx.pass.GetGraphicIdentier(ctx.pass.Outputs[0])
                        )
                );
            });
        Assert.False(hasSurfaceTexture);
        Color pixel = PixelOf(picture, 24, 8);
        Assert.Equal((0f, 24.5f / 32f), (pixel.r, pixel.g), (a, b) => a.Item1 == b.Item1 && Math.Abs(a.Item2 - b.Item2) < 0.01f);

        static void Draws(NBRPRenderPass pass, ResourceProxy texture)
        {
            pass.CanMerge = true;
            pass.OutputTexture(texture, NBRPTextureUsage.ColorBuffer);
        }
        static void Draw(PassRenderContext ctx, Material material) =>
            ctx.cmd.DrawProcedural(Matrix4x4.identity, material, 0, MeshTopology.Triangles, 3);
    }
}
