namespace Kaldor;

/// <summary>
/// Lists of files as ranges of their numbers: pairs of a first and a last one. [3, 5, 9, 9] stands for 3, 4, 5 and 9.
/// </summary>
static class RangeStrUtil
{
    /// <param name="indexes">In rising order.</param>
    public static int[] RangesOf(IEnumerable<int> indexes)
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

    /// <summary>An odd last number is passed over, and so is a pair that runs backwards.</summary>
    public static KVEXResInfo[] ResInfosFromRangeIndexList(long kvexId, int[] ranges)
    {
        var infos = new List<KVEXResInfo>();
        for (int pair = 0; pair + 1 < ranges.Length; pair += 2)
        for (long index = ranges[pair]; index <= ranges[pair + 1]; index++)
            infos.Add(new(kvexId, (int)index));
        return [.. infos];
    }
}
