using Engine;

namespace NimbraRenderer.RVT;

/// <summary>Creates the mesh that all terrain parts share: a flat grid from 0 to 1 in x and z.</summary>
static class SurfaceMesh
{
    public static Mesh Create(int cells)
    {
        int verticesPerSide = cells + 1;
        var vertices = new Vector3[verticesPerSide * verticesPerSide];
        for (int i = 0; i < vertices.Length; i++)
            vertices[i] = new(i % verticesPerSide / (float)cells, 0f, i / verticesPerSide / (float)cells);
        var triangles = new int[6 * cells * cells];
        for (int i = 0; i < cells * cells; i++)
        {
            // All diagonals run in the same direction, as in the coarser cells into which four cells are merged.
            int vertex = i / cells * verticesPerSide + i % cells;
            ReadOnlySpan<int> indices =
            [
                vertex,
                vertex + verticesPerSide,
                vertex + verticesPerSide + 1,
                vertex,
                vertex + verticesPerSide + 1,
                vertex + 1,
            ];
            indices.CopyTo(triangles.AsSpan(6 * i));
        }
        return new()
        {
            name = "Land",
            vertices = vertices,
            normals = CreateArray(Vector3.up),
            // The bitangent points along z.
            tangents = CreateArray(new Vector4(1f, 0f, 0f, -1f)),
            triangles = triangles,
        };

        T[] CreateArray<T>(T value)
        {
            var array = new T[vertices.Length];
            Array.Fill(array, value);
            return array;
        }
    }
}
