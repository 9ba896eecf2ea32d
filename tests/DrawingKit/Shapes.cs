/*
 * Holds two meshes built once, when the class is first used, and shared by every caller, so a test
 * that changes one changes it for the others too.
 */
using Engine;

namespace EngineTests.Rendering;

/// <summary>Meshes from which tests and benchmarks build scenes.</summary>
public static class Shapes
{
    /// <summary>A square from -1 to 1 in x and y. Its front faces -z.</summary>
    public static Mesh Quad { get; } =
        new()
        {
            vertices = [new(-1f, -1f, 0f), new(-1f, 1f, 0f), new(1f, 1f, 0f), new(1f, -1f, 0f)],
            normals = [Vector3.back, Vector3.back, Vector3.back, Vector3.back],
            uv = [new(0f, 0f), new(0f, 1f), new(1f, 1f), new(1f, 0f)],
            triangles = [0, 1, 2, 0, 2, 3],
        };

    /// <summary>A cube with edges of length 1 around the origin.</summary>
    public static Mesh Box { get; } = CreateBox();

    /// <summary>
    /// Gives each of the six faces its own four vertices, 24 in all, because RecalculateNormals
    /// would average the normals of faces that shared a corner and shade the edges smoothly.
    /// </summary>
    static Mesh CreateBox()
    {
        var vertices = new List<Vector3>();
        var triangles = new List<int>();
        foreach (
            Vector3 normal in (Vector3[])[Vector3.right, Vector3.left, Vector3.up, Vector3.down, Vector3.forward, Vector3.back]
        )
        {
            // Rotating the components yields an axis perpendicular to the normal: (1, 0, 0) gives
            // up (0, 0, 1) and right (0, -1, 0).
            Vector3 up = new(normal.y, normal.z, normal.x);
            var right = Vector3.Cross(up, -normal);
            int firstVertex = vertices.Count;
            // The corners run in the same order as in Quad, so both meshes have the same winding.
            vertices.AddRange([normal - right - up, normal - right + up, normal + right + up, normal + right - up]);
            triangles.AddRange([firstVertex, firstVertex + 1, firstVertex + 2, firstVertex, firstVertex + 2, firstVertex + 3]);
        }
        // The corners have components of -1 or 1 until here; halving them gives edges of length 1.
        var mesh = new Mesh { vertices = [.. vertices.Select(v => v * 0.5f)], triangles = [.. triangles] };
        mesh.RecalculateNormals();
        mesh.RecalculateBounds();
        return mesh;
    }
}
