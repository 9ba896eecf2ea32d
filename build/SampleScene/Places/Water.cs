using Engine;
using SampleScene.Shapes;

namespace SampleScene.Places;

/// <summary>Creates the mesh of the lake surface, which extends slightly beyond the shore.</summary>
static class Water
{
    public const float HalfSize = 72f;
    const int Cells = 24;

    public static (Vector3 place, Mesh mesh) Surface()
    {
        Vector3 place = new(Ground.Lake.x, 0f, Ground.Lake.y);
        var builder = new MeshBuilder();
        for (int j = 0; j <= Cells; j++)
        {
            for (int i = 0; i <= Cells; i++)
            {
                float x = (2f * i / Cells - 1f) * HalfSize;
                float z = (2f * j / Cells - 1f) * HalfSize;
                builder.Add(new(x, 0f, z), Vector3.up, new(x / 10f, z / 10f));
            }
        }
        for (int j = 0; j < Cells; j++)
        {
            for (int i = 0; i < Cells; i++)
            {
                int corner = j * (Cells + 1) + i;
                if (IsWet(i, j) || IsWet(i + 1, j) || IsWet(i, j + 1) || IsWet(i + 1, j + 1))
                    builder.Quad(corner, corner + Cells + 1, corner + Cells + 2, corner + 1);
            }
        }
        return (place, builder.Build("Water"));

        // Use a margin, because the shore between two vertices can be closer than at the vertices.
        bool IsWet(int i, int j) =>
            Ground.Height(place.x + (2f * i / Cells - 1f) * HalfSize, place.z + (2f * j / Cells - 1f) * HalfSize) < 1.5f;
    }
}
