/*
 * Builds a flat grid centered on the lake and keeps only the cells with low terrain at one corner
 * or more. Create adds the full grid of vertices first, so that the index of a vertex follows from
 * its column and row, and then asks IsNearWater which cells get a quad.
 */
using Engine;
using SampleScene.Shapes;

namespace SampleScene.Scenery;

/// <summary>Creates the mesh of the lake surface, which extends slightly beyond the shore.</summary>
static class LakeSurface
{
    public const float HalfSize = 72f;
    const int CellsPerSide = 24;

    public static (Vector3 position, Mesh mesh) Create()
    {
        Vector3 center = new(Terrain.Lake.x, 0f, Terrain.Lake.y);
        var builder = new MeshBuilder();
        for (int j = 0; j <= CellsPerSide; j++)
        {
            for (int i = 0; i <= CellsPerSide; i++)
            {
                float x = (2f * i / CellsPerSide - 1f) * HalfSize;
                float z = (2f * j / CellsPerSide - 1f) * HalfSize;
                builder.Add(new(x, 0f, z), Vector3.up, new(x / 10f, z / 10f));
            }
        }
        for (int j = 0; j < CellsPerSide; j++)
        {
            for (int i = 0; i < CellsPerSide; i++)
            {
                // Each row has 25 vertices, so the cell at i = 2, j = 1 uses the vertices 27, 52,
                // 53 and 28.
                int corner = j * (CellsPerSide + 1) + i;
                if (IsNearWater(i, j) || IsNearWater(i + 1, j) || IsNearWater(i, j + 1) || IsNearWater(i + 1, j + 1))
                    builder.AddQuad(corner, corner + CellsPerSide + 1, corner + CellsPerSide + 2, corner + 1);
            }
        }
        return (center, builder.Build("Water"));

        // Use a margin, because the shore between two vertices can be closer than at the vertices.
        bool IsNearWater(int i, int j) =>
            Terrain.GetHeight(
                center.x + (2f * i / CellsPerSide - 1f) * HalfSize,
                center.z + (2f * j / CellsPerSide - 1f) * HalfSize
            ) < 1.5f;
    }
}
