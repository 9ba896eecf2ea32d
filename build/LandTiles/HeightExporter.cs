using System.Buffers.Binary;
using Engine;

namespace LandTiles;

/// <summary>Writes the height maps of an open-world terrain.</summary>
public static class HeightExporter
{
    /// <param name="heightAt">
    /// Returns the height of the terrain above its origin. The column and the row count samples of level 0 from the corner of
    /// the terrain. They can be outside the terrain, because tiles extend beyond its edge. Several threads call the function at
    /// the same time.
    /// </param>
    /// <returns>The minimum and maximum height of each chunk, row by row, as required by OpenWorldRVT.</returns>
    public static Vector2[] Write(TileFolder folder, LandCut cut, Func<int, int, float> heightAt)
    {
        for (int level = 0; level < LandCut.Levels; level++)
        {
            int tiles = (cut.ChunksPerSide + (1 << level) - 1) >> level;
            Parallel.For(0, tiles * tiles, tile => WriteTile(folder, cut, heightAt, level, tile % tiles, tile / tiles));
        }
        var ranges = new Vector2[cut.ChunksPerSide * cut.ChunksPerSide];
        Parallel.For(0, ranges.Length, i => ranges[i] = Range(cut, heightAt, i % cut.ChunksPerSide, i / cut.ChunksPerSide));
        return ranges;
    }

    static void WriteTile(TileFolder folder, LandCut cut, Func<int, int, float> heightAt, int level, int x, int z)
    {
        int side = cut.SamplesPerRow;
        int cells = cut.HeightMapSize - 1;
        var heights = new byte[2 * side * side];
        for (int i = 0; i < side * side; i++)
        {
            int column = x * cells + i % side - LandCut.Border << level;
            int row = z * cells + i / side - LandCut.Border << level;
            float share = Math.Clamp(heightAt(column, row) / cut.HeightScale, 0f, 1f);
            BinaryPrimitives.WriteUInt16LittleEndian(heights.AsSpan(2 * i), (ushort)MathF.Round(share * ushort.MaxValue));
        }
        string path = folder.HeightsAt(level, x, z);
        folder.Write(path, (path + ".bytes", heights));
    }

    static Vector2 Range(LandCut cut, Func<int, int, float> heightAt, int x, int z)
    {
        int cells = cut.HeightMapSize - 1;
        Vector2 range = new(float.MaxValue, float.MinValue);
        for (int row = z * cells; row <= (z + 1) * cells; row++)
        {
            for (int column = x * cells; column <= (x + 1) * cells; column++)
            {
                float height = heightAt(column, row);
                range = new(MathF.Min(range.x, height), MathF.Max(range.y, height));
            }
        }
        return range;
    }
}
