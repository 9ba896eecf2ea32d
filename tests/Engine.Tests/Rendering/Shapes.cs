/*
 * Builds a cube mesh in code and shares it among its users. Box creates it on first use through
 * MakeBox and keeps it in a static field, making a new one if the old mesh no longer exists. A
 * change to the mesh is seen by all who use it.
 */
using Engine;

namespace EngineTests.Rendering;

/// <summary>Meshes that tests and benchmarks build scenes from.</summary>
static class Shapes
{
    static Mesh? box;

    /// <summary>The unit cube around the origin.</summary>
    public static Mesh Box => box.Exists() ? box : box = MakeBox();

    static Mesh MakeBox()
    {
        var vertices = new List<Vector3>();
        var triangles = new List<int>();
        foreach (
            Vector3 normal in (Vector3[])[Vector3.right, Vector3.left, Vector3.up, Vector3.down, Vector3.forward, Vector3.back]
        )
        {
            // Rotating the components gives an axis at right angles to the normal: (1, 0, 0)
            // yields up (0, 0, 1) and right (0, -1, 0).
            Vector3 up = new(normal.y, normal.z, normal.x);
            Vector3 right = Vector3.Cross(up, -normal);
            int first = vertices.Count;
            // Each face gets four vertices of its own, clockwise as seen from outside. Sharing
            // them between faces would make RecalculateNormals smooth the edges.
            vertices.AddRange([normal - right - up, normal - right + up, normal + right + up, normal + right - up]);
            triangles.AddRange([first, first + 1, first + 2, first, first + 2, first + 3]);
        }
        var mesh = new Mesh { vertices = [.. vertices.Select(v => v * 0.5f)], triangles = [.. triangles] };
        mesh.RecalculateNormals();
        mesh.RecalculateBounds();
        return mesh;
    }
}
