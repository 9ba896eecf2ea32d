using Engine;

namespace NimbraRenderer.RVT;

/// <summary>Creates the mesh that all terrain parts share: a flat grid from 0 to 1 in x and z.</summary>
static class SurfaceMesh
{
    public static Mesh Make(int cells)
    {
        int corners = cells + 1;
        var vertices = new Vector3[corners * corners];
        for (int i = 0; i < vertices.Length; i++)
            vertices[i] = new(i % corners / (float)cells, 0f, i / corners / (float)cells);
        var triangles = new int[6 * cells * cells];
        for (int i = 0; i < cells * cells; i++)
        {
            // All diagonals run in the same direction, as in the coarser cells into which four cells are merged.
            int corner = i / cells * corners + i % cells;
            ReadOnlySpan<int> cell = [corner, corner + corners, corner + corners + 1, corner, corner + corners + 1, corner + 1];
            cell.CopyTo(triangles.AsSpan(6 * i));
        }
        return new()
        {
            name = "Land",
            vertices = vertices,
            normals = Fill(Vector3.up),
            // The bitangent points along z.
            tangents = Fill(new Vector4(1f, 0f, 0f, -1f)),
            triangles = triangles,
        };

        T[] Fill<T>(T value)
        {
            var all = new T[vertices.Length];
            Array.Fill(all, value);
            return all;
        }
    }
}
