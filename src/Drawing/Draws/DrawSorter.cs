using System.Numerics;

namespace Engine.Rendering;

/// <summary>A draw in a list to be sorted.</summary>
struct OrderedDraw
{
    public ulong Key;

    /// <summary>The index of the draw in the order in which the draws were added.</summary>
    public int Index;
}

/// <summary>
/// Sorts draws by layer, then by key. This is a stable radix sort, so it takes linear time. Bytes that are equal in all draws are
/// skipped.
/// </summary>
sealed class DrawSorter
{
    OrderedDraw[] draws = new OrderedDraw[256];
    OrderedDraw[] scratch = new OrderedDraw[256];
    ulong[] layers = new ulong[256];
    ulong keyBits;
    ulong layerBits;

    public int Count { get; private set; }

    public ReadOnlySpan<OrderedDraw> Draws => draws.AsSpan(0, Count);

    public void Clear()
    {
        Count = 0;
        keyBits = layerBits = 0;
    }

    public void Add(ulong key, ulong layer)
    {
        if (Count == draws.Length)
        {
            Array.Resize(ref draws, Count * 2);
            scratch = new OrderedDraw[Count * 2];
            Array.Resize(ref layers, Count * 2);
        }
        draws[Count] = new() { Key = key, Index = Count };
        layers[Count] = layer;
        keyBits |= key ^ draws[0].Key;
        layerBits |= layer ^ layers[0];
        Count++;
    }

    public bool EndsWith(ulong key, ulong layer) => Count > 0 && draws[Count - 1].Key == key && layers[Count - 1] == layer;

    public void Sort()
    {
        SortBy(keyBits, usesLayer: false);
        SortBy(layerBits, usesLayer: true);
    }

    void SortBy(ulong bits, bool usesLayer)
    {
        while (bits != 0)
        {
            int shift = BitOperations.TrailingZeroCount(bits);
            SortByByte(shift, usesLayer);
            bits &= ~(0xFFul << shift);
        }
    }

    void SortByByte(int shift, bool usesLayer)
    {
        Span<int> offsets = stackalloc int[256];
        offsets.Clear();
        Span<OrderedDraw> source = draws.AsSpan(0, Count);
        Span<OrderedDraw> target = scratch.AsSpan(0, Count);
        foreach (ref OrderedDraw draw in source)
            offsets[GetByte(draw, shift, usesLayer)]++;
        int nextOffset = 0;
        foreach (ref int offset in offsets)
            (offset, nextOffset) = (nextOffset, nextOffset + offset);
        foreach (ref OrderedDraw draw in source)
            target[offsets[GetByte(draw, shift, usesLayer)]++] = draw;
        (draws, scratch) = (scratch, draws);
    }

    byte GetByte(in OrderedDraw draw, int shift, bool usesLayer) => (byte)((usesLayer ? layers[draw.Index] : draw.Key) >> shift);
}
