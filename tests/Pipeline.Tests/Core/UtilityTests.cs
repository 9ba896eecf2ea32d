/*
 * Checks three independent helpers of the pipeline: the meshes of light volumes, the merging of
 * stencil states and the lookup of profiling samplers.
 */
using Engine;
using Engine.Rendering;
using EngineTests;
using NimbraRenderer;

namespace PipelineTests.Core;

public class UtilityTests : EngineTest
{
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void LightVolumesAreClosedAndFaceOutwards(bool sphere)
    {
        Mesh mesh = sphere ? NBRPDrawUtils.SphereMesh : NBRPDrawUtils.HemisphereMesh;
        // 240 indices are 80 triangles. A closed mesh of 80 triangles has 120 edges, and 42 - 120
        // + 80 = 2, as Euler's formula demands.
        Assert.Equal((42, 240), (mesh.vertexCount, mesh.triangles.Length));
        Vector3 inside = sphere ? default : new(0f, 0f, 0.5f);
        var edges = new HashSet<(int, int)>();
        for (int i = 0; i < mesh.triangles.Length; i += 3)
        {
            var (a, b, c) = (mesh.triangles[i], mesh.triangles[i + 1], mesh.triangles[i + 2]);
            var (p, q, r) = (mesh.vertices[a], mesh.vertices[b], mesh.vertices[c]);
            Vector3 normal = Vector3.Cross(q - p, r - p).normalized;
            // The winding decides the sign of the normal, so a positive distance from the inner
            // point means that the triangle faces outwards.
            float distance = Vector3.Dot(normal, p - inside);
            // The faces of the mesh must also lie outside the unit sphere, not only its vertices.
            Assert.True(distance > (sphere ? 0.999f : 0f), $"triangle {i / 3}: {distance}");
            // Each directed edge may occur once. A neighbor with the same winding runs along the
            // shared edge in the other direction, so (a, b) needs a matching (b, a); a hole would
            // leave one without a partner.
            Assert.True(edges.Add((a, b)) && edges.Add((b, c)) && edges.Add((c, a)));
        }
        Assert.All(edges, edge => Assert.Contains((edge.Item2, edge.Item1), edges));
    }

    [Fact]
    public void OverwritingStencilKeepsLowerBits()
    {
        StencilState disabledStencil = NBRPRenderUtils.OverwriteStencil(default(StencilState), 0x10);
        Assert.Equal(new(true, 0, 0x10, CompareFunction.Always, StencilOp.Replace), disabledStencil);

        var block = new RenderStateBlock
        {
            stencilState = new(true, 0xFF, 0x03, CompareFunction.Equal, StencilOp.Invert),
            stencilReference = 0xF5,
        };
        // The upper four bits leave the read mask: 0xFF becomes 0x0F. The write mask gains the new
        // bits: 0x03 | 0x60 = 0x63. The reference keeps its lower half: 0x05 | 0x20 = 0x25. The
        // comparison and the operation stay, unlike for a disabled stencil.
        NBRPRenderUtils.OverwriteStencil(ref block, 0x60, 0x20);
        Assert.Equal(new(true, 0x0F, 0x63, CompareFunction.Equal, StencilOp.Invert), block.stencilState);
        Assert.Equal((RenderStateMask.Stencil, 0x25), (block.mask, block.stencilReference));
    }

    [Fact]
    public void ProfilingSamplersAreFoundByName()
    {
        Assert.Same(NBRPProfilingSampler.Get("Shadows"), NBRPProfilingSampler.Get("Shadows"));
        Assert.Equal("Invert", NBRPProfilingSampler.Get(StencilOp.Invert)!.name);
        // A number without an enum name gives null instead of a new sampler.
        Assert.Null(NBRPProfilingSampler.Get((StencilOp)99));
    }
}
