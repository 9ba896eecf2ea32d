namespace VoskEngine;

/// <summary>
/// Blurs the fog of the map with a box filter. It uses running sums, so the cost per cell does not depend on the size of the
/// filter.
/// </summary>
static class FogBlur
{
    /// <summary>
    /// The fog value outside the map. It is also used for the cells within the blur distance from the edge of the map.
    /// </summary>
    const int OutsideValue = 63;

    /// <summary>
    /// Sets each cell to the mean of the cells from <paramref name="blur"/> cells before it to <paramref name="blur"/> - 1 cells
    /// after it, in both directions.
    /// </summary>
    internal static void Blur(byte[] from, byte[] to, int width, int depth, int blur)
    {
        if (blur <= 0)
            return;
        int filterSize = 2 * blur;
        float filterArea = (float)filterSize * filterSize;
        // Column c of the map has the index c + blur. All sums contain the difference from the value outside the map.
        var columns = new int[width + filterSize];
        // The sum of all columns before an index.
        var prefixSums = new int[width + filterSize + 1];
        for (int z = -blur; z < depth; z++)
        {
            // Add the row that enters the filter, and subtract the row that leaves it.
            AddRow(from, columns, width, depth, blur, z + blur - 1, 1);
            AddRow(from, columns, width, depth, blur, z - blur - 1, -1);
            if (z < 0)
                continue;
            int sum = 0;
            for (int i = 0; i < columns.Length; i++)
                prefixSums[i + 1] = sum += columns[i];
            var row = to.AsSpan(z * width, width);
            var ends = prefixSums.AsSpan(filterSize, width);
            var starts = prefixSums.AsSpan(0, width);
            for (int x = 0; x < row.Length; x++)
                row[x] = (byte)MathF.Round(OutsideValue + (ends[x] - starts[x]) / filterArea);
        }
    }

    static void AddRow(byte[] from, int[] columns, int width, int depth, int blur, int z, int sign)
    {
        if (z < blur || z >= depth - blur || width <= 2 * blur)
            return;
        var row = from.AsSpan(z * width + blur, width - 2 * blur);
        var sums = columns.AsSpan(2 * blur, row.Length);
        for (int i = 0; i < row.Length; i++)
            sums[i] += sign * (row[i] - OutsideValue);
    }
}
