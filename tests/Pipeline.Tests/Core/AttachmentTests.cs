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

    readonly Material half = MaterialOf(Half("@depth off"));

    [Theory]
    [InlineData(BackgroundType.SolidColor)]
    [InlineData(BackgroundType.Skybox)]
    public void TheSceneIsClearedOnceAndThenDrawnOn(BackgroundType background)
    {
        data.addtionalCameraData.backgroundType = background;
        data.addtionalCameraData.backgroundColor = red;
        Render(graph =>
        {
            graph.Add(
                "prepare",
                1,
                pass => pass.OutputTexture(graph.ColorBuffer = Create("ColorBuffer"), NBRPTextureUsage.Uniform)
            );
            graph.Add("draw", 600, pass => pass.OutputTexture("ColorBuffer", NBRPTextureUsage.ColorBuffer), Draw);
            graph.Add("look", 601, pass => Copy(pass, "ColorBuffer", "Copy"), ctx => CopyTo(ctx, "Copy"));
            graph.Add("draw more", 800, pass => pass.OutputTexture("ColorBuffer", NBRPTextureUsage.ColorBuffer));
            graph.Add("show", 9900, pass => Copy(pass, "ColorBuffer", "BackBuffer"), ctx => CopyTo(ctx, "BackBuffer"));
        });
        Assert.Equal(Color.green, PixelOf(picture, 1, 1));
        Assert.Equal(background == BackgroundType.SolidColor ? red : Color.black, PixelOf(picture, 30, 1));
    }

    [Fact]
    public void WhatAnEffectHasMadeCanBeDrawnOn()
    {
        Material fill = MaterialOf(TestShaders.Full("void main() { color = vec4(0, 0, 1, 1); }"));
        Render(graph =>
        {
            graph.Add(
                "effect",
                2001,
                pass => pass.OutputTexture(graph.CreateTexture("Effect", graph.GetDescription(), canAsPred: true)),
                ctx => ctx.pass.DoFullScreenBlit(ctx, fill, 0, ctx.pass.Outputs[0], ctx.pass.GetParam())
            );
            graph.Add("draw", 2010, pass => pass.OutputTexture("PrePassOut", NBRPTextureUsage.ColorBuffer), Draw);
            graph.Add("show", 9900, pass => Copy(pass, "Effect", "BackBuffer"), ctx => CopyTo(ctx, "BackBuffer"));
        });
        Assert.Equal((Color.green, blue), (PixelOf(picture, 1, 1), PixelOf(picture, 30, 1)));
    }

    [Fact]
    public void EveryAttachmentIsClearedWithItsOwnValue()
    {
        // This material draws only where the depth and stencil buffers contain the clear values of the pass.
        Material tested = MaterialOf(
            Half("@depth Equal keep\n@stencil ref=7 compare=Equal").Replace("- 1, 0, 1)", "- 1, 0.5, 1)")
        );
        Render(graph =>
            graph.Add(
                "clear",
                1,
                pass =>
                {
                    pass.OutputTextureAsColor(Create("X", true), ClearFlags.Color, red);
                    pass.OutputTextureAsColor(Create("Y", true), ClearFlags.Color, blue);
                    graph.CreateTexture("Depth", graph.GetDepthDescription());
                    pass.OutputTextureAsDepth("Depth", ClearFlags.Depth, 0.75f, 7);
                },
                ctx => ctx.cmd.DrawProcedural(Matrix4x4.identity, tested, 0, MeshTopology.Triangles, 3)
            )
        );
        Assert.Equal((Color.green, red), (Pixel("X", 1), Pixel("X", 30)));
        Assert.Equal(blue, Pixel("Y", 30));
    }

    [Fact]
    public void APassGoesOnWithWhatIsBoundUnlessSomebodyHasBoundAnother()
    {
        List<long> bindings = [];
        Render(graph =>
        {
            graph.Add("begin", 1, pass => pass.OutputTextureAsColor(Create("X", true), ClearFlags.Color, red), Note);
            graph.Add("go on", 2, pass => pass.OutputTexture("X", NBRPTextureUsage.ColorBuffer), Note);
            graph.Add(
                "leave",
                3,
                pass =>
                {
                    pass.OutputTexture("X", NBRPTextureUsage.ColorBuffer);
                    pass.OutputTexture(Create("Y", true), NBRPTextureUsage.Uniform);
                },
                ctx =>
                {
                    Note(ctx);
                    ctx.cmd.SetRenderTarget(ctx.pass.GetGraphicIdentier(ctx.pass.Outputs[1]));
                    ctx.cmd.ClearTargets(false, true, blue);
                }
            );
            graph.Add("come back", 4, pass => pass.OutputTexture("X", NBRPTextureUsage.ColorBuffer), Draw);
        });
        Assert.Single(bindings.Distinct());
        Assert.Equal((Color.green, red), (Pixel("X", 1), Pixel("X", 30)));
        Assert.Equal(blue, Pixel("Y", 1));

        void Note(PassRenderContext ctx) => bindings.Add(ctx.context.TargetVersion);
    }

    [Fact]
    public void AViewportHoldsForItsPass()
    {
        Material fill = MaterialOf(TestShaders.Full("void main() { color = vec4(0, 0, 1, 1); }"));
        Render(graph =>
        {
            graph.Add(
                "left half",
                1,
                pass => pass.OutputTextureAsColor(Create("X", true), ClearFlags.Color, red),
                ctx =>
                {
                    ctx.cmd.SetViewport(new(0f, 0f, 16f, 32f));
                    ctx.pass.DoFullScreenBlit(ctx, fill, 0, ctx.pass.Outputs[0], ctx.pass.GetParam());
                }
            );
            graph.Add("whole", 2, pass => pass.OutputTexture("X", NBRPTextureUsage.ColorBuffer), Draw);
        });
        Assert.Equal((Color.green, red), (Pixel("X", 12), Pixel("X", 20)));
    }

    static string Half(string state) =>
        TestShaders.Full("void main() { if (uv.x > 0.5) discard; color = vec4(0, 1, 0, 1); }").Replace("@depth off", state);

    ResourceProxy Create(string name, bool global = false) => graph.CreateTexture(name, graph.GetDescription(), global);

    void Draw(PassRenderContext ctx) => ctx.cmd.DrawProcedural(Matrix4x4.identity, half, 0, MeshTopology.Triangles, 3);

    void Copy(NBRPRenderPass pass, string from, string to)
    {
        pass.InputTexture(from, InputIDConst.SourceTexture);
        pass.OutputTexture(
            pass.HandleExist(to) ? pass.ResM.GetHandle(to, ResourceType.Texture) : Create(to),
            NBRPTextureUsage.Uniform
        );
    }

    static void CopyTo(PassRenderContext ctx, string name) =>
        ctx.cmd.Blit(
            new RenderTargetId(InputIDConst.SourceTexture),
            ctx.pass.GetGraphicIdentier(ctx.pass.ResM.GetHandle(name, ResourceType.Texture))
        );

    Color Pixel(string name, int x) =>
        PixelOf(graph.Resources.GetRenderTexture(graph.Resources.GetHandle(name, ResourceType.Texture))!, x, 1);
}
