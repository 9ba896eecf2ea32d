namespace Kaldor;

/// <summary>
/// Converts file indices to ranges and back. Each range is a pair of its first and last index: [3, 5, 9, 9] stands for 3, 4, 5
/// and 9.
/// </summary>
static class RangeStrUtil
{
    /// <param name="indexes">The indices in ascending order.</param>
    public static int[] ToRanges(IEnumerable<int> indexes)
    {
        var ranges = new List<int>();
        foreach (int index in indexes)
        {
            if (ranges.Count > 0 && ranges[^1] == index - 1)
                ranges[^1] = index;
            else
                ranges.AddRange([index, index]);
        }
        return [.. ranges];
    }

    /// <summary>
    /// Returns the files in the given ranges. An incomplete pair at the end and pairs in descending order are ignored.
    /// </summary>
    public static KVEXResInfo[] ResInfosFromRangeIndexList(long kvexId, int[] ranges)
    {
        var infos = new List<KVEXResInfo>();
        for (int i = 0; i + 1 < ranges.Length; i += 2)
        for (long index = ranges[i]; index <= ranges[i + 1]; index++)
            infos.Add(new(kvexId, (int)index));
        return [.. infos];
    }
}
