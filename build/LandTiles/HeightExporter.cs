using System.Buffers.Binary;
using Engine;

namespace LandTiles;

/// <summary>Writes the heights of a land.</summary>
public static class HeightExporter
{
    /// <param name="heightAt">
    /// How high the land lies above its origin, at a place that is counted in heights of level 0 from its corner. The tiles reach beyond the
    /// land's edge, and several threads ask at once.
    /// </param>
    /// <returns>The lowest and the highest place of each chunk, row by row: the table of OpenWorldRVT.</returns>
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
