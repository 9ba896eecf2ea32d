/*
 * Covers the terrain with a grid of square cells and keeps those that touch low ground, so the
 * water follows the valley without a computed shoreline. The relief must have its final heights
 * before the mesh is built.
 */
using Engine;
using SampleScene.Shapes;

namespace SampleScene.WideLand;

/// <summary>Creates the mesh of the lake and the river, which extends slightly beyond the shore.</summary>
sealed class Water(Relief relief)
{
    const int Cell = 16;
    const int Cells = Relief.Size / Cell;

    public Mesh Surface()
    {
        var builder = new MeshBuilder();
        for (int i = 0; i < Cells * Cells; i++)
        {
            // With 128 cells per side, i = 130 gives x = 32, z = 16.
            var (x, z) = (i % Cells * Cell, i / Cells * Cell);
            if (!IsWet(x, z))
                continue;
            int Corner(float cornerX, float cornerZ) =>
                builder.Add(new(cornerX, 0f, cornerZ), Vector3.up, new(cornerX / 10f, cornerZ / 10f));
            builder.Quad(Corner(x, z), Corner(x, z + Cell), Corner(x + Cell, z + Cell), Corner(x + Cell, z));
        }
        return builder.Build("WideWater");
    }

    bool IsWet(int left, int near)
    {
        // Both ends are included, so neighbouring cells test their common edge alike.
        for (int i = 0; i <= Cell; i++)
        {
            for (int j = 0; j <= Cell; j++)
            {
                if (relief.At(left + i, near + j) < Relief.WaterLevel + 0.3f)
                    return true;
            }
        }
        return false;
    }
}
