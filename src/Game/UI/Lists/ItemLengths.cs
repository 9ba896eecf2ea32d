namespace VoskEngine;

/// <summary>
/// The lengths of the items in a line. A binary indexed tree finds the position of an item, and the item at a position, in
/// logarithmic time.
/// </summary>
sealed class ItemLengths
{
    /// <summary>
    /// The binary indexed tree. Each element contains the sum of as many lengths as the lowest set bit of its index specifies.
    /// </summary>
    double[] sums = [0.0];
    int count;

    public void SetLengths(int itemCount, Func<int, float> getLength)
    {
        count = itemCount;
        if (sums.Length <= count)
            sums = new double[Math.Max(count + 1, sums.Length * 2)];
        for (int i = 1; i <= count; i++)
            sums[i] = getLength(i - 1);
        for (int i = 1; i <= count; i++)
            if (i + (i & -i) is var next && next <= count)
                sums[next] += sums[i];
    }

    /// <summary>Changes the length of an item by a difference.</summary>
    public void AdjustLength(int index, double difference)
    {
        for (int i = index + 1; i <= count; i += i & -i)
            sums[i] += difference;
    }

    /// <summary>Returns the total length of all items before an index, including a gap after each.</summary>
    public double GetLengthBefore(int index, double gap)
    {
        double sum = index * gap;
        for (int i = index; i > 0; i -= i & -i)
            sum += sums[i];
        return sum;
    }

    /// <summary>
    /// Returns the index of the first item that ends at or after a position, or the number of items if there is none.
    /// </summary>
    public int FindIndex(double position, double gap)
    {
        // The gap after an item does not belong to the item.
        double remaining = position + gap;
        int result = 0;
        for (int step = (int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)count + 1); step > 0; step >>= 1)
            if (result + step <= count && sums[result + step] + step * gap < remaining)
            {
                result += step;
                remaining -= sums[result] + step * gap;
            }
        return result;
    }
}
