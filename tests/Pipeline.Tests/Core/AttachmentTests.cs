/*
 * Renders small graphs and reads single pixels to find out what happened to each attachment. A
 * pixel near the left border shows whether a draw call arrived, and one near the right border
 * shows the clear value or the earlier content. The passes run in the order of their numbers and
 * refer to textures by name, so a texture must be created by a pass that comes before its users.
 * SetUpCopy and RenderCopy belong together: the first declares the textures of a copy during
 * setup, the second executes it.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

/// <summary>
/// Tests how the attachments of passes are cleared, loaded and stored. The draw call of these tests fills only the left half, in
/// green.
/// </summary>
public class AttachmentTests : GraphTest
{
    static readonly Color red = new(1f, 0f, 0f);
    static readonly Color blue = new(0f, 0f, 1f);

    readonly Material halfMaterial = CreateMaterial(HalfScreenShader("@depth off"));

    [Theory]
    [InlineData(BackgroundType.SolidColor)]
    [InlineData(BackgroundType.Skybox)]
    public void ColorBufferIsClearedOnlyOnce(BackgroundType background)
    {
        // With a skybox, the background color must be ignored, so the right half is expected to be
        // black instead of red.
        data.addtionalCameraData.backgroundType = background;
        data.addtionalCameraData.backgroundColor = red;
        Render(graph =>
        {
            graph.Add(
                "prepare",
                1,
                pass => pass.OutputTexture(graph.ColorBuffer = CreateTexture("ColorBuffer"), NBRPTextureUsage.Uniform)
            );
            graph.Add("draw", 600, pass => pass.OutputTexture("ColorBuffer", NBRPTextureUsage.ColorBuffer), DrawHalf);
            // Reading the color buffer here interrupts drawing to it. The next pass must load the
            // content again, because a second clear would erase the green half.
            graph.Add("look", 601, pass => SetUpCopy(pass, "ColorBuffer", "Copy"), ctx => RenderCopy(ctx, "Copy"));
            graph.Add("draw more", 800, pass => pass.OutputTexture("ColorBuffer", NBRPTextureUsage.ColorBuffer));
            graph.Add("show", 9900, pass => SetUpCopy(pass, "ColorBuffer", "BackBuffer"), ctx => RenderCopy(ctx, "BackBuffer"));
        });
        Assert.Equal(Color.green, PixelOf(target, 1, 1));
        Assert.Equal(background == BackgroundType.SolidColor ? red : Color.black, PixelOf(target, 30, 1));
    }

    [Fact]
    public void PassCanDrawOnEffectOutput()
    {
        Material fillMaterial = CreateMaterial(TestShaders.Full("void main() { color = vec4(0, 0, 1, 1); }"));
        Render(graph =>
        {
            graph.Add(
                "effect",
                2001,
                pass => pass.OutputTexture(graph.CreateTexture("Effect", graph.GetDescription(), canAsPred: true)),
                ctx => ctx.pass.DoFullScreenBlit(ctx, fillMaterial, 0, ctx.pass.Outputs[0], ctx.pass.GetParam())
            );
            // "PrePassOut" stands for the latest texture created with canAsPred, here "Effect".
            // The blue right half shows that its content is loaded and not cleared.
            graph.Add("draw", 2010, pass => pass.OutputTexture("PrePassOut", NBRPTextureUsage.ColorBuffer), DrawHalf);
            graph.Add("show", 9900, pass => SetUpCopy(pass, "Effect", "BackBuffer"), ctx => RenderCopy(ctx, "BackBuffer"));
        });
        Assert.Equal((Color.green, blue), (PixelOf(target, 1, 1), PixelOf(target, 30, 1)));
    }

    [Fact]
    public void AttachmentsHaveSeparateClearValues()
    {
        // This material draws only where the depth and stencil buffers contain the clear values of the pass.
        Material testMaterial = CreateMaterial(
            HalfScreenShader("@depth Equal keep\n@stencil ref=7 compare=Equal").Replace("- 1, 0, 1)", "- 1, 0.5, 1)")
        );
        // A clip space z of 0.5 becomes a depth of 0.5 * 0.5 + 0.5 = 0.75, equal to the clear
        // depth below, and the stencil reference 7 equals the clear stencil. Green appears only if
        // both values have reached the buffers.
        Render(graph =>
            graph.Add(
                "clear",
                1,
                pass =>
                {
                    pass.OutputTextureAsColor(CreateTexture("X", true), ClearFlags.Color, red);
                    pass.OutputTextureAsColor(CreateTexture("Y", true), ClearFlags.Color, blue);
                    graph.CreateTexture("Depth", graph.GetDepthDescription());
                    pass.OutputTextureAsDepth("Depth", ClearFlags.Depth, 0.75f, 7);
                },
                ctx => ctx.cmd.DrawProcedural(Matrix4x4.identity, testMaterial, 0, MeshTopology.Triangles, 3)
            )
        );
        Assert.Equal((Color.green, red), (PixelOfTexture("X", 1), PixelOfTexture("X", 30)));
        // Y is read on the right, where the shader discards its fragments and the clear color
        // remains.
        Assert.Equal(blue, PixelOfTexture("Y", 30));
    }

    [Fact]
    public void TargetsAreBoundAgainOnlyAfterChange()
    {
        // Holds the target version seen by the first three passes. Equal values mean that the
        // target was not bound again between them.
        List<long> bindings = [];
        Render(graph =>
        {
            graph.Add(
                "begin",
                1,
                pass => pass.OutputTextureAsColor(CreateTexture("X", true), ClearFlags.Color, red),
                RecordBinding
            );
            graph.Add("go on", 2, pass => pass.OutputTexture("X", NBRPTextureUsage.ColorBuffer), RecordBinding);
            graph.Add(
                "leave",
                3,
                pass =>
                {
                    pass.OutputTexture("X", NBRPTextureUsage.ColorBuffer);
                    pass.OutputTexture(CreateTexture("Y", true), NBRPTextureUsage.Uniform);
                },
                ctx =>
                {
                    // The version must be recorded before the next line changes the target.
                    RecordBinding(ctx);
                    // Outputs follow the order of declaration in the setup, so index 1 is Y.
                    ctx.cmd.SetRenderTarget(ctx.pass.GetGraphicIdentier(ctx.pass.Outputs[1]));
                    ctx.cmd.ClearTargets(false, true, blue);
                }
            );
            graph.Add("come back", 4, pass => pass.OutputTexture("X", NBRPTextureUsage.ColorBuffer), DrawHalf);
        });
        Assert.Single(bindings.Distinct());
        Assert.Equal((Color.green, red), (PixelOfTexture("X", 1), PixelOfTexture("X", 30)));
        // If X were not bound again for the last pass, its green half would end up in Y and this
        // pixel would not be blue.
        Assert.Equal(blue, PixelOfTexture("Y", 1));

        void RecordBinding(PassRenderContext ctx) => bindings.Add(ctx.context.TargetVersion);
    }

    [Fact]
    public void ViewportAppliesOnlyToItsPass()
    {
        Material fillMaterial = CreateMaterial(TestShaders.Full("void main() { color = vec4(0, 0, 1, 1); }"));
        Render(graph =>
        {
            graph.Add(
                "left half",
                1,
                pass => pass.OutputTextureAsColor(CreateTexture("X", true), ClearFlags.Color, red),
                ctx =>
                {
                    // Limits the blue fill to the left 16 of 32 pixels.
                    ctx.cmd.SetViewport(new(0f, 0f, 16f, 32f));
                    ctx.pass.DoFullScreenBlit(ctx, fillMaterial, 0, ctx.pass.Outputs[0], ctx.pass.GetParam());
                }
            );
            graph.Add("whole", 2, pass => pass.OutputTexture("X", NBRPTextureUsage.ColorBuffer), DrawHalf);
        });
        // If the viewport were still active, the second pass would fill only 8 pixels and leave
        // pixel 12 blue. Pixel 20 is still red because the blue fill stopped at 16.
        Assert.Equal((Color.green, red), (PixelOfTexture("X", 12), PixelOfTexture("X", 20)));
    }

    static string HalfScreenShader(string state) =>
        TestShaders.Full("void main() { if (uv.x > 0.5) discard; color = vec4(0, 1, 0, 1); }").Replace("@depth off", state);

    ResourceProxy CreateTexture(string name, bool global = false) => graph.CreateTexture(name, graph.GetDescription(), global);

    void DrawHalf(PassRenderContext ctx) =>
        ctx.cmd.DrawProcedural(Matrix4x4.identity, halfMaterial, 0, MeshTopology.Triangles, 3);

    /// <summary>
    /// Uses the target if it already exists, such as the back buffer, and creates it otherwise. The
    /// source is bound to the ID that RenderCopy reads from.
    /// </summary>
    void SetUpCopy(NBRPRenderPass pass, string from, string to)
    {
        pass.InputTexture(from, InputIDConst.SourceTexture);
        pass.OutputTexture(
            pass.HandleExist(to) ? pass.ResM.GetHandle(to, ResourceType.Texture) : CreateTexture(to),
            NBRPTextureUsage.Uniform
        );
    }

    /// <summary>
    /// The name must be the target given to SetUpCopy, since the handle is looked up again when the
    /// pass runs.
    /// </summary>
    static void RenderCopy(PassRenderContext ctx, string name) =>
        ctx.cmd.Blit(
            new RenderTargetId(InputIDConst.SourceTexture),
            ctx.pass.GetGraphicIdentier(ctx.pass.ResM.GetHandle(name, ResourceType.Texture))
        );

    Color PixelOfTexture(string name, int x) =>
        PixelOf(graph.Resources.GetRenderTexture(graph.Resources.GetHandle(name, ResourceType.Texture))!, x, 1);
}
