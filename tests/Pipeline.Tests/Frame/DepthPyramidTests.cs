/*
 * Builds a small render graph that writes a known depth slope, lets the feature reduce it to a
 * pyramid, and copies the last mip level into a texture that outlives the graph. That single texel
 * must hold the farthest depth of the whole image in red and the nearest in green. The sizes
 * include uneven and non-power-of-two ones, where a reduction can easily skip a border row or
 * column.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;
using PipelineTests.Core;

namespace PipelineTests.Frame;

/// <summary>Tests the depth pyramid, whose mip levels store the farthest and the nearest depth of the texels below.</summary>
public class DepthPyramidTests : GraphTest
{
    [Theory]
    [InlineData(32, 32)]
    [InlineData(70, 9)]
    [InlineData(37, 64)]
    public void PyramidStoresFarthestAndNearestDepth(int width, int height)
    {
        var feature = new RenderFeatureHZB
        {
            m_shader = Resources.Load<ComputeShader>("shaders/PostEffects/DepthPyramid.compute"),
        };
        (data.cameraData.pixelWidth, data.cameraData.pixelHeight) = (width, height);
        int levels = RenderFeatureHZB.CountLevels(width, height);
        var lastLevel = new RenderTexture(1, 1, 0, GraphicsFormat.R32G32_SFloat);
        // Vertices at (-1, -1), (3, -1) and (-1, 3) form one triangle that covers the whole
        // target. The depth is the sum of the pixel center coordinates divided by 256, so width +
        // height - 1 must stay below 256 to avoid clamping.
        Material slopeMaterial = CreateMaterial(
            """
            @pass Main
            @cull off
            @depth Always write
            @vertex
            void main() { gl_Position = vec4(gl_VertexID == 1 ? 3 : -1, gl_VertexID == 2 ? 3 : -1, 0, 1); }
            @fragment
            void main() { gl_FragDepth = (gl_FragCoord.x + gl_FragCoord.y) / 256.0; }
            """
        );
        Render(graph =>
        {
            graph.Add(
                "Depth",
                500,
                pass =>
                {
                    TextureDesc desc = new(width, height) { depthBufferBits = DepthBits.Depth32 };
                    pass.OutputTexture(pass.Graph.CreateTexture(RTNameConst.DepthBuffer, desc));
                },
                ctx =>
                {
                    ResourceProxy depth = ctx.graph.Resources.GetHandle(RTNameConst.DepthBuffer, ResourceType.Texture);
                    ctx.cmd.SetRenderTarget(RenderTargetId.None, ctx.pass.GetGraphicIdentier(depth));
                    ctx.cmd.DrawProcedural(Matrix4x4.identity, slopeMaterial, 0, MeshTopology.Triangles, 3);
                }
            );
            feature.AddRenderPasses(graph, new());
            graph.Add(
                "Reader",
                520,
                pass =>
                {
                    pass.InputTexture(RenderFeatureHZB.m_HZBOutput);
                    // The pass only writes to a texture outside the graph, so nothing in the graph
                    // depends on it. The flag keeps it, and with it the passes it reads from, from
                    // being culled.
                    pass.AvoidCull = true;
                },
                ctx =>
                {
                    ResourceProxy pyramid = ctx.graph.Resources.GetHandle(RenderFeatureHZB.m_HZBOutput, ResourceType.Texture);
                    ctx.cmd.CopyTexture(ctx.pass.GetGraphicIdentier(pyramid), 0, levels - 1, lastLevel, 0, 0);
                }
            );
        });
        Color range = PixelOf(lastLevel, 0, 0);
        // The depth increases from the lower left to the upper right corner.
        Assert.Equal((width + height - 1) / 256f, range.r, 3f / 256f);
        // The lower left pixel center is (0.5, 0.5), which gives 1 / 256. The upper right one
        // gives 78 / 256 for 70 x 9 pixels; that check allows an error of three depth steps, while
        // this one is nearly exact.
        Assert.Equal(1f / 256f, range.g, 1e-4f);
    }
}
