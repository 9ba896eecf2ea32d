/*
 * Checks when the graph shares, keeps, recreates and frees its resources. The tests render one or
 * more frames with the inherited graph and fetch the real texture behind a handle while a pass
 * runs. They then compare these objects by identity, or ask whether they still exist. Most passes
 * are declared through Write, which creates a texture or fetches it by name and prevents culling.
 */
using Engine;
using NimbraRenderer;

namespace PipelineTests.Core;

/// <summary>Tests the lifetime and the reuse of the textures and buffers of a render graph.</summary>
public class ResourceTests : GraphTest
{
    /// <summary>
    /// The sides differ so that swapping width and height gives a different size.
    /// </summary>
    static readonly TextureDesc smallDescription = new(8, 4) { colorFormat = GraphicsFormat.R8G8B8A8_UNorm };

    /// <summary>
    /// X is free after inject point 2. At point 3, W cannot share with Y, which its own pass reads,
    /// nor with Z, which is needed until point 4, so it must get the texture of X.
    /// </summary>
    [Fact]
    public void TextureIsReusedAfterItsLastReader()
    {
        Dictionary<string, RenderTexture?> textures = [];
        Render(graph =>
        {
            graph.Add("make", 1, pass => Write(pass, "X"), ctx => RecordTexture(ctx, "X"));
            // Both readers have the same inject point: the texture must not be reused after the first of them.
            graph.Add("read", 2, pass => Write(pass, "Y", reads: "X"), ctx => RecordTexture(ctx, "Y"));
            graph.Add("read too", 2, pass => Write(pass, "Z", reads: "X"), ctx => RecordTexture(ctx, "Z"));
            graph.Add("go on", 3, pass => Write(pass, "W", reads: "Y"), ctx => RecordTexture(ctx, "W"));
            // Reads Z last, which keeps its texture occupied while W is assigned.
            graph.Add("end", 4, pass => Write(pass, "BackBuffer", reads: "Z"));
        });
        Assert.Equal(3, new[] { textures["X"], textures["Y"], textures["Z"] }.Distinct().Count());
        Assert.Same(textures["X"], textures["W"]);

        // Called while the pass runs, because the texture behind a handle can be given to another
        // handle later in the frame.
        void RecordTexture(PassRenderContext ctx, string name) =>
            textures[name] = ctx.graph.Resources.GetRenderTexture(ctx.graph.Resources.GetHandle(name, ResourceType.Texture));
    }

    // The first frame creates a texture from one description, and the next frame requests the other.
    public static TheoryData<string, TextureDesc, bool> Descriptions =>
        new()
        {
            { "identical", smallDescription, true },
            { "other sampling settings", smallDescription with { anisoLevel = 4, filterMode = FilterMode.Point }, true },
            {
                "same scaled size",
                new(16, 4) { colorFormat = smallDescription.colorFormat, scale = new(0.5f, 1f) },
                true
            },
            {
                "swapped sides",
                new(4, 8) { colorFormat = smallDescription.colorFormat },
                false
            },
            {
                "swapped scales",
                new(16, 2) { colorFormat = smallDescription.colorFormat, scale = new(1f, 2f) },
                false
            },
            { "other sample count", smallDescription with { msaaSamples = 4 }, false },
        };

    /// <summary>
    /// What counts is the scaled size, not the numbers in the description: 16 x 4 at scale (0.5, 1)
    /// gives 8 x 4 and matches, but 16 x 2 at scale (1, 2) gives 16 x 4 and does not.
    /// </summary>
    [Theory]
    [MemberData(nameof(Descriptions))]
    public void TextureIsReusedForMatchingDescription(string caseName, TextureDesc otherDescription, bool isReused)
    {
        // Renders one frame with a single pass and returns the texture that it drew to, or null if
        // the pass did not run.
        RenderTexture? RenderTextureWith(TextureDesc desc, bool global)
        {
            RenderTexture? texture = null;
            Render(graph =>
                graph.Add(
                    caseName,
                    1,
                    pass =>
                    {
                        pass.OutputTexture(graph.CreateTexture("X", desc, global), NBRPTextureUsage.ColorBuffer);
                        pass.AvoidCull = true;
                    },
                    ctx => texture = graph.Resources.GetRenderTexture(ctx.pass.Outputs[0])
                )
            );
            return texture;
        }
        // Global textures must follow the same rules as ordinary ones, so both kinds are tried
        // with the same graph.
        foreach (bool global in new[] { false, true })
        {
            RenderTexture? first = RenderTextureWith(smallDescription, global);
            RenderTexture? second = RenderTextureWith(otherDescription, global);
            Assert.Equal(isReused, first == second);
            // Sampling settings do not prevent reuse, so they must be applied to the reused
            // texture. In that case first and second are one object, and its filter mode changes
            // to Point.
            Assert.Equal(otherDescription.filterMode, second!.filterMode);
            Assert.Equal(
                (
                    (int)(otherDescription.width * otherDescription.scale.x),
                    (int)(otherDescription.height * otherDescription.scale.y)
                ),
                (second.width, second.height)
            );
        }
    }

    [Fact]
    public void PersistentBufferGrowsWithItsDescription()
    {
        // The second 4 checks that an unchanged description works with the existing buffer. The
        // step to 1000 needs 4000 bytes instead of 16, so the upload works only with a larger
        // buffer.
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
    public void UnusedTexturesAreFreed()
    {
        RenderTexture? texture = null;
        Render(graph => graph.Add("make", 1, pass => Write(pass, "X"), ctx => texture = OutputTexture(ctx)));
        // An unused texture survives ten frames without passes and is freed in the eleventh.
        for (int i = 0; i < 10; i++)
            Render(_ => { });
        Assert.True(texture.Exists());
        Render(_ => { });
        Assert.False(texture.Exists());

        // After a change of the camera's target size, unused textures are destroyed immediately.
        Render(graph => graph.Add("make", 1, pass => Write(pass, "X"), ctx => texture = OutputTexture(ctx)));
        // Only the camera's target shrinks from 32 to 16; Render still passes the old target to
        // the graph. A single frame must now be enough to free the texture.
        data.cameraData.camera.targetTexture = new(16, 16, 0);
        Render(_ => { });
        Assert.False(texture.Exists());

        static RenderTexture? OutputTexture(PassRenderContext ctx) => ctx.graph.Resources.GetRenderTexture(ctx.pass.Outputs[0]);
    }

    [Fact]
    public void TextureNamesAreUniqueInFrame()
    {
        Render(graph => graph.Add("make", 1, pass => Write(pass, "X"), null));
        // X was created in the previous frame, and its name must not be found in this one.
        Render(graph => graph.Add("read", 1, pass => pass.InputTexture("X"), null));
        Assert.Contains("Can not find handle named: X", TakeProblem());
        Render(graph =>
        {
            graph.CreateTexture("X", smallDescription);
            graph.CreateTexture("X", smallDescription);
        });
        Assert.Contains("Invalid Name, X has already existed!", TakeProblem());
    }

    /// <summary>
    /// Declares a pass that draws to the named texture and optionally reads another. Calling it
    /// twice with one name in a frame is allowed, since the second call fetches the existing
    /// handle.
    /// </summary>
    static void Write(NBRPRenderPass pass, string name, string? reads = null)
    {
        if (reads is not null)
            pass.InputTexture(reads);
        ResourceProxy texture = pass.HandleExist(name)
            ? pass.ResM.GetHandle(name, ResourceType.Texture)
            : pass.Graph.CreateTexture(name, smallDescription);
        pass.OutputTexture(texture, NBRPTextureUsage.ColorBuffer);
        // Many of these textures have no reader, so their passes would be culled.
        pass.AvoidCull = true;
    }
}
