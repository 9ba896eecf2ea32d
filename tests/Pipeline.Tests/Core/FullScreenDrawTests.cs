/*
 * Sends a gradient through a chain of passes that use different ways to draw over the full screen,
 * and checks the image after each step. Pass i reads texture i - 1 and writes texture i, and the
 * names, textures and pass numbers share this index. Since all the textures are checked, two flips
 * that cancel each other out are still found.
 */
using Engine;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

public class FullScreenDrawTests : GraphTest
{
    /// <summary>A shader that samples "_SourceTex" with the texture coordinates of the mesh.</summary>
    const string MeshCopy = """
        #include "Camera.glsl"
        uniform sampler2D _SourceTex;
        @pass Mesh
        @depth off
        @vertex
        #include "Vertex.glsl"
        out vec2 uv;
        void main()
        {
            uv = inUV0.xy;
            gl_Position = _ViewProjectionMatrix * vec4(inPosition, 1);
        }
        @fragment
        in vec2 uv;
        out vec4 color;
        void main() { color = texture(_SourceTex, uv); }
        """;

    static readonly string[] passNames =
    [
        "gradient",
        "added pass",
        "added pass with input",
        "input",
        "set",
        "numbers",
        "context",
    ];

    // Each method copies the result of the previous one.
    [Fact]
    public void AllFullScreenDrawsKeepImageUpright()
    {
        Material copy = CreateMaterial(MeshCopy);
        // This shader gets its coordinates without a mesh, as the procedural draw needs. The other
        // copy depends on the coordinates of the mesh.
        Material proceduralCopy = CreateMaterial(
            TestShaders.Full("uniform sampler2D _SourceTex; void main() { color = texture(_SourceTex, uv); }")
        );
        Material gradient = CreateMaterial(TestShaders.Full("void main() { color = vec4(uv, 0, 1); }"));
        Render(graph =>
        {
            // The spread creates the textures right here, in the order of the names and before any
            // pass is added.
            ResourceProxy[] textures =
            [
                .. passNames.Select(name => graph.CreateTexture(name, graph.GetDescription(), global: true)),
            ];
            graph.AddFullScreenPass(passNames[0], 0, gradient, 0, textures[0], out _);
            graph.AddFullScreenPass(passNames[1], 1, copy, 0, textures[1], out Params param);
            // Here the source is given by its name, while the next pass takes the texture itself.
            param.Add(InputIDConst.SourceTexture, passNames[0]);
            graph.AddFullScreenPass(passNames[2], 2, copy, 0, textures[2], textures[1]);
            AddPass(3, (ctx, from, to) => ctx.pass.DoFullScreenBlit(ctx, copy, 0, to, from));
            AddPass(4, (ctx, from, to) => ctx.pass.DoFullScreenBlit(ctx, copy, 0, to, CreateParams(ctx, from)));
            AddPass(
                5,
                (ctx, from, to) => ctx.pass.DoFullScreenDrawProcedural(ctx, proceduralCopy, 0, to, CreateParams(ctx, from))
            );
            AddPass(
                6,
                (ctx, from, to) =>
                {
                    // This variant has no parameters, so the source must be set globally before
                    // the blit.
                    ctx.SetGlobalTexture(from, InputIDConst.SourceTexture);
                    ctx.Blit(to, copy, 0);
                }
            );

            // Adds a pass that copies texture i - 1 to texture i. The callback receives the source
            // first, whereas the draw methods expect the target first.
            void AddPass(int i, Action<PassRenderContext, ResourceProxy, ResourceProxy> draw) =>
                graph.Add(
                    passNames[i],
                    i,
                    pass =>
                    {
                        // The input only declares the dependency. With None as its ID, each draw
                        // has to bind the source in its own way.
                        pass.InputTexture(textures[i - 1], InputIDConst.None);
                        pass.OutputTexture(textures[i], NBRPTextureUsage.Uniform);
                    },
                    ctx => draw(ctx, textures[i - 1], textures[i])
                );
        });
        foreach (string name in passNames)
        {
            Color pixel = PixelOf(
                graph.Resources.GetRenderTexture(graph.Resources.GetHandle(name, ResourceType.Texture))!,
                24,
                8
            );
            // The center of pixel (24, 8) has the coordinates 24.5 / 32 and 8.5 / 32. In an image
            // that is upside down, green would be 23.5 / 32, far beyond the tolerance of 0.01.
            Assert.True(Math.Abs(pixel.r - 24.5f / 32f) < 0.01f && Math.Abs(pixel.g - 8.5f / 32f) < 0.01f, $"{name}: {pixel}");
        }

        static Params CreateParams(PassRenderContext ctx, ResourceProxy from) =>
            ctx.pass.GetParam().Add(InputIDConst.SourceTexture, from);
    }
}
