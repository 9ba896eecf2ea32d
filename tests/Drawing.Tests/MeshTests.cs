/*
 * Checks that normals and tangents of a mesh with line and triangle submeshes come from the
 * triangles alone: the vertex used only by lines keeps a zero normal.
 */
using Engine;

namespace EngineTests.Rendering;

public class MeshTests
{
    [Fact]
    public void RecalculatedNormalsIgnoreLines()
    {
        var mesh = new Mesh { vertices = [default, Vector3.up, Vector3.right, new(0f, 0f, 5f)], subMeshCount = 2 };
        mesh.SetIndices([0, 3, 3, 1], MeshTopology.Lines, 0);
        mesh.SetTriangles([0, 1, 2], 1);
        mesh.RecalculateNormals();
        mesh.RecalculateTangents();
        Assert.Equal([Vector3.back, Vector3.back, Vector3.back, default], mesh.normals);
        Assert.Equal(0f, Vector3.Dot(mesh.tangents[0], Vector3.back));
    }
}
