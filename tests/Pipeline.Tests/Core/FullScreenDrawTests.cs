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

    static readonly string[] names = ["gradient", "added pass", "added pass with input", "input", "set", "numbers", "context"];

    // Each method copies the result of the previous one.
    [Fact]
    public void EveryWayToDrawAMaterialOverATextureKeepsThePictureUpright()
    {
        Material copy = MaterialOf(MeshCopy);
        Material copyByNumbers = MaterialOf(
            TestShaders.Full("uniform sampler2D _SourceTex; void main() { color = texture(_SourceTex, uv); }")
        );
        Material gradient = MaterialOf(TestShaders.Full("void main() { color = vec4(uv, 0, 1); }"));
        Render(graph =>
        {
            ResourceProxy[] made = [.. names.Select(name => graph.CreateTexture(name, graph.GetDescription(), global: true))];
            graph.AddFullScreenPass(names[0], 0, gradient, 0, made[0], out _);
            graph.AddFullScreenPass(names[1], 1, copy, 0, made[1], out Params param);
            param.Add(InputIDConst.SourceTexture, names[0]);
            graph.AddFullScreenPass(names[2], 2, copy, 0, made[2], made[1]);
            Add(3, (ctx, from, to) => ctx.pass.DoFullScreenBlit(ctx, copy, 0, to, from));
            Add(4, (ctx, from, to) => ctx.pass.DoFullScreenBlit(ctx, copy, 0, to, Set(ctx, from)));
            Add(5, (ctx, from, to) => ctx.pass.DoFullScreenDrawProcedural(ctx, copyByNumbers, 0, to, Set(ctx, from)));
            Add(
                6,
                (ctx, from, to) =>
                {
                    ctx.SetGlobalTexture(from, InputIDConst.SourceTexture);
                    ctx.Blit(to, copy, 0);
                }
            );

            void Add(int i, Action<PassRenderContext, ResourceProxy, ResourceProxy> draw) =>
                graph.Add(
                    names[i],
                    i,
                    pass =>
                    {
                        pass.InputTexture(made[i - 1], InputIDConst.None);
                        pass.OutputTexture(made[i], NBRPTextureUsage.Uniform);
                    },
                    ctx => draw(ctx, made[i - 1], made[i])
                );
        });
        foreach (string name in names)
        {
            Color pixel = PixelOf(
                graph.Resources.GetRenderTexture(graph.Resources.GetHandle(name, ResourceType.Texture))!,
                24,
                8
            );
            Assert.True(Math.Abs(pixel.r - 24.5f / 32f) < 0.01f && Math.Abs(pixel.g - 8.5f / 32f) < 0.01f, $"{name}: {pixel}");
        }

        static Params Set(PassRenderContext ctx, ResourceProxy from) => ctx.pass.GetParam().Add(InputIDConst.SourceTexture, from);
    }
}
