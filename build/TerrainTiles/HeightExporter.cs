using System.Buffers.Binary;
using Engine;

namespace TerrainTiles;

/// <summary>Writes the height maps of an open-world terrain.</summary>
public static class HeightExporter
{
    /// <param name="getHeight">
    /// Returns the height of the terrain above its origin. The column and the row count samples of level 0 from the corner of
    /// the terrain. They can be outside the terrain, because tiles extend beyond its edge. Several threads call the function at
    /// the same time.
    /// </param>
    /// <returns>The minimum and maximum height of each chunk, row by row, as required by OpenWorldRVT.</returns>
    public static Vector2[] Write(TileDirectory directory, TerrainLayout layout, Func<int, int, float> getHeight)
    {
        for (int level = 0; level < TerrainLayout.Levels; level++)
        {
            int tilesPerSide = (layout.ChunksPerSide + (1 << level) - 1) >> level;
            Parallel.For(
                0,
                tilesPerSide * tilesPerSide,
                tile => WriteTile(directory, layout, getHeight, level, tile % tilesPerSide, tile / tilesPerSide)
            );
        }
        var ranges = new Vector2[layout.ChunksPerSide * layout.ChunksPerSide];
        Parallel.For(
            0,
            ranges.Length,
            i => ranges[i] = GetHeightRange(layout, getHeight, i % layout.ChunksPerSide, i / layout.ChunksPerSide)
        );
        return ranges;
    }

    static void WriteTile(TileDirectory directory, TerrainLayout layout, Func<int, int, float> getHeight, int level, int x, int z)
    {
        int samplesPerRow = layout.SamplesPerRow;
        int cellsPerChunk = layout.HeightMapSize - 1;
        var heights = new byte[2 * samplesPerRow * samplesPerRow];
        for (int i = 0; i < samplesPerRow * samplesPerRow; i++)
        {
            int column = x * cellsPerChunk + i % samplesPerRow - TerrainLayout.Border << level;
            int row = z * cellsPerChunk + i / samplesPerRow - TerrainLayout.Border << level;
            float normalized = Math.Clamp(getHeight(column, row) / layout.HeightScale, 0f, 1f);
            BinaryPrimitives.WriteUInt16LittleEndian(heights.AsSpan(2 * i), (ushort)MathF.Round(normalized * ushort.MaxValue));
        }
        string path = directory.GetHeightPath(level, x, z);
        directory.Write(path, (path + ".bytes", heights));
    }

    static Vector2 GetHeightRange(TerrainLayout layout, Func<int, int, float> getHeight, int x, int z)
    {
        int cellsPerChunk = layout.HeightMapSize - 1;
        Vector2 range = new(float.MaxValue, float.MinValue);
        for (int row = z * cellsPerChunk; row <= (z + 1) * cellsPerChunk; row++)
        {
            for (int column = x * cellsPerChunk; column <= (x + 1) * cellsPerChunk; column++)
            {
                float height = getHeight(column, row);
                range = new(MathF.Min(range.x, height), MathF.Max(range.y, height));
            }
        }
        return range;
    }
}
