namespace VoskEngine;

/// <summary>
/// Softens fog. Sums run along with the cells, so that each costs the same whatever the distance: one sum for each column, and one
/// over these.
/// </summary>
static class FogBlur
{
    /// <summary>What counts beyond the map, and as far inside it as the blur reaches.</summary>
    const int Outside = 63;

    /// <summary>
    /// Each cell becomes the mean of the square from <paramref name="blur"/> cells before it up to, but not with, the one as far behind.
    /// </summary>
    internal static void Blur(byte[] from, byte[] to, int width, int depth, int blur)
    {
        if (blur <= 0)
            return;
        int side = 2 * blur;
        float share = (float)side * side;
        // Column c of the map is number c + blur here. Sums are of how much the cells differ from what counts outside.
        var columns = new int[width + side];
        // Of all columns before a number.
        var before = new int[width + side + 1];
        for (int z = -blur; z < depth; z++)
        {
            // The row that comes into the square, and the one that leaves it.
            Add(from, columns, width, depth, blur, z + blur - 1, 1);
            Add(from, columns, width, depth, blur, z - blur - 1, -1);
            if (z < 0)
                continue;
            int sum = 0;
            for (int i = 0; i < columns.Length; i++)
                before[i + 1] = sum += columns[i];
            var row = to.AsSpan(z * width, width);
            var ends = before.AsSpan(side, width);
            var starts = before.AsSpan(0, width);
            for (int x = 0; x < row.Length; x++)
                row[x] = (byte)MathF.Round(Outside + (ends[x] - starts[x]) / share);
        }
    }

    static void Add(byte[] from, int[] columns, int width, int depth, int blur, int z, int sign)
    {
        if (z < blur || z >= depth - blur || width <= 2 * blur)
            return;
        var row = from.AsSpan(z * width + blur, width - 2 * blur);
        var sums = columns.AsSpan(2 * blur, row.Length);
        for (int i = 0; i < row.Length; i++)
            sums[i] += sign * (row[i] - Outside);
    }
}
