/*
 * Builds one flat water mesh at height 0, made of a quad for each grid cell where the relief dips
 * below a level slightly above the water. Create visits the cells row by row and asks HasWater
 * about each one, so cells of higher ground add nothing.
 */
using Engine;
using SampleScene.Shapes;

namespace SampleScene.OpenWorld;

/// <summary>Creates the mesh of the lake and the river, which extends slightly beyond the shore.</summary>
sealed class WaterSurface(Relief relief)
{
    const int CellSize = 16;
    const int CellsPerSide = Relief.Size / CellSize;

    public Mesh Create()
    {
        var builder = new MeshBuilder();
        for (int i = 0; i < CellsPerSide * CellsPerSide; i++)
        {
            var (x, z) = (i % CellsPerSide * CellSize, i / CellsPerSide * CellSize);
            if (!HasWater(x, z))
                continue;
            int AddVertex(float cornerX, float cornerZ) =>
                builder.Add(new(cornerX, 0f, cornerZ), Vector3.up, new(cornerX / 10f, cornerZ / 10f));
            builder.AddQuad(
                AddVertex(x, z),
                AddVertex(x, z + CellSize),
                AddVertex(x + CellSize, z + CellSize),
                AddVertex(x + CellSize, z)
            );
        }
        return builder.Build("WideWater");
    }

    bool HasWater(int left, int front)
    {
        // Both bounds are inclusive, so two neighbors test the samples on their common edge. A dip
        // exactly on that edge gives both of them a quad.
        for (int i = 0; i <= CellSize; i++)
        {
            for (int j = 0; j <= CellSize; j++)
            {
                if (relief.GetSample(left + i, front + j) < Relief.WaterLevel + 0.3f)
                    return true;
            }
        }
        return false;
    }
}
