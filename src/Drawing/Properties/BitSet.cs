namespace Engine.Rendering;

/// <summary>A set of small non-negative integers that grows as needed.</summary>
class BitSet
{
    ulong[] bits = new ulong[4];

    /// <summary>Gets a number that changes with every change of the set.</summary>
    public int Version { get; private set; }

    public bool this[int i]
    {
        get => i >> 6 < bits.Length && (bits[i >> 6] >> i & 1) != 0;
        set
        {
            if (this[i] == value)
                return;
            if (i >> 6 >= bits.Length)
                Array.Resize(ref bits, Math.Max((i >> 6) + 1, bits.Length * 2));
            bits[i >> 6] ^= 1ul << i;
            Version++;
        }
    }

    /// <summary>Gets the number of values that fit without growing.</summary>
    protected int Capacity => bits.Length * 64;

    public void Clear()
    {
        Array.Clear(bits);
        Version++;
    }

    public void CopyFrom(BitSet other)
    {
        bits = [.. other.bits];
        Version++;
    }
}
