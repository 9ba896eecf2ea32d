namespace VoskEngine;

/// <summary>
/// The lengths of items that stand in a row: tells in few steps, however many there are, where each of them begins and which one is at
/// a place.
/// </summary>
sealed class ItemLengths
{
    /// <summary>At each number the sum of as many items up to it as the lowest bit of the number says.</summary>
    double[] sums = [0.0];
    int count;

    /// <summary>Begins anew with so many items.</summary>
    public void Read(int items, Func<int, float> lengthOf)
    {
        count = items;
        if (sums.Length <= count)
            sums = new double[Math.Max(count + 1, sums.Length * 2)];
        for (int i = 1; i <= count; i++)
            sums[i] = lengthOf(i - 1);
        for (int i = 1; i <= count; i++)
            if (i + (i & -i) is var next && next <= count)
                sums[next] += sums[i];
    }

    /// <summary>An item has become longer, or shorter.</summary>
    public void Change(int index, double by)
    {
        for (int i = index + 1; i <= count; i += i & -i)
            sums[i] += by;
    }

    /// <summary>The length of all items before this one, with a gap after each.</summary>
    public double Before(int index, double gap)
    {
        double sum = index * gap;
        for (int i = index; i > 0; i -= i & -i)
            sum += sums[i];
        return sum;
    }

    /// <summary>The first item that reaches up to a place, or beyond it; as many as there are if none does.</summary>
    public int At(double place, double gap)
    {
        // The gap after an item is not part of it.
        double left = place + gap;
        int found = 0;
        for (int step = (int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)count + 1); step > 0; step >>= 1)
            if (found + step <= count && sums[found + step] + step * gap < left)
            {
                found += step;
                left -= sums[found] + step * gap;
            }
        return found;
    }
}
