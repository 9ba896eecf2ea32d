/*
 * Checks how the tile-memory graph groups passes and that grouped passes still give the right
 * image. The constructor puts a tiled graph into the inherited field, so the inherited Render
 * drives it. The theory decodes short strings into passes and reads the resulting groups while a
 * pass runs. The last test chains three passes and reads a pixel back.
 */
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
    /// <summary>
    /// Keeps the derived type, because the inherited field has the base type and Containers is read
    /// through this one.
    /// </summary>
    readonly NBRPRenderGraphTBDR tiledGraph = new();

    public MergedPassTests() => graph = tiledGraph;

    /// <summary>
    /// IsType demands the exact type, so a tiled graph, which derives from the standard one, would
    /// fail here.
    /// </summary>
    [Fact]
    public void ImmediateModeGpuUsesStandardGraph() =>
        Assert.IsType<NBRPRenderGraph>(NBRPRenderGraphFactory.Create(NBRPRenderGraphType.RenderGraphIMR));

    // Each pass is written as its name, the color texture to which it draws, and "+" if it uses the depth buffer. A leading "-"
    // forbids merging. Texture H has half the size. Pass "x" is culled because its result is not used.
    [Theory]
    [InlineData("aX+ bX+ -cX+ dX+", "ab c d")]
    [InlineData("aX+ bH+ cH+", "a bc", "Pass b Can Not Merge, For Color Desc Not Match!")]
    [InlineData("aX bX+ cX", "a bc", "Pass b Can Not Merge, For Depth Not Match!")]
    [InlineData("aX xX bY", "ab")]
    public void AdjacentPassesWithMatchingTargetsAreMerged(string passes, string expectedGroups, string? warning = null)
    {
        string actualGroups = "";
        using var log = new LogCapture();
        Render(graph =>
        {
            foreach (string name in new[] { "X", "Y", "H" })
                graph.CreateTexture(name, graph.GetDescription(name == "H" ? 0.5f : 1f));
            graph.CreateTexture("Depth", graph.GetDepthDescription());
            // For "-cX+" the name is "c", the texture is "X", merging is off and depth is on.
            foreach (string description in passes.Split(' '))
                graph.Add(description.TrimStart('-')[..1], 0, pass => SetUp(pass, description), RecordGroups);
        });
        Assert.Equal(expectedGroups, actualGroups);
        // Without an expected warning the log must be empty, so a pass that forbids merging has to
        // be split off silently.
        Assert.Equal(warning is null ? [] : [warning], log.All);

        void RecordGroups(PassRenderContext ctx) =>
            actualGroups = string.Join(
                ' ',
                tiledGraph.Containers.Select(group => string.Concat(group.Passes.Select(pass => pass.PassName)))
            );
        static void SetUp(NBRPRenderPass pass, string description)
        {
            pass.CanMerge = description[0] != '-';
            pass.OutputTexture(description.Trim('-', '+')[1..], NBRPTextureUsage.ColorBuffer);
            if (description.EndsWith('+'))
                pass.OutputTextureAsDepth("Depth");
            // Nothing reads these textures, so a pass without this flag is culled. In "aX xX bY"
            // that removes x, and a and b merge although they draw to different textures.
            pass.AvoidCull = pass.PassName != "x";
        }
    }

    [Fact]
    public void MergedPassesProduceSameImage()
    {
        // This shader writes (uv.x, 0, 0, 1) and the next one swaps red and green. Column 24 of 32
        // has its center at 24.5 / 32, so the pixel must end with red 0 and green near 0.766.
        Material surfaceMaterial = CreateMaterial(TestShaders.Full("void main() { color = vec4(uv.x, 0, 0, 1); }"));
        Material lightMaterial = CreateMaterial(
            TestShaders.Full("#include \"SubPass.glsl\"\nvoid main() { color = SubPassInput(0).grba; }")
        );
        // Starts as true so that the assertion fails if the light pass never runs.
        bool hasSurfaceTexture = true;
        for (int i = 0; i < 2; i++)
            Render(graph =>
            {
                graph.Add(
                    "surface",
                    1,
                    pass => SetUpOutput(pass, graph.CreateTexture("Surface", graph.GetDescription())),
                    ctx => Draw(ctx, surfaceMaterial)
                );
                graph.Add(
                    "light",
                    2,
                    pass =>
                    {
                        pass.InputTexture("Surface");
                        SetUpOutput(pass, graph.CreateTexture("Lit", graph.GetDescription()));
                    },
                    ctx =>
                    {
                        Draw(ctx, lightMaterial);
                        // Merged passes hand over "Surface" as a sub-pass input, so no render
                        // texture may exist for it even while its reader runs.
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
                        // Writing the back buffer keeps this pass, and through the inputs the two
                        // before it, from being culled.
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
        Color pixel = PixelOf(target, 24, 8);
        Assert.Equal((0f, 24.5f / 32f), (pixel.r, pixel.g), (a, b) => a.Item1 == b.Item1 && Math.Abs(a.Item2 - b.Item2) < 0.01f);

        static void SetUpOutput(NBRPRenderPass pass, ResourceProxy texture)
        {
            pass.CanMerge = true;
            pass.OutputTexture(texture, NBRPTextureUsage.ColorBuffer);
        }
        static void Draw(PassRenderContext ctx, Material material) =>
            ctx.cmd.DrawProcedural(Matrix4x4.identity, material, 0, MeshTopology.Triangles, 3);
    }
}
