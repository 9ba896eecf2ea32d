namespace Engine.Rendering;

/// <summary>One draw in a list to be sorted: first by layer, then by key; equal ones keep their order.</summary>
struct OrderedDraw
{
    public ulong key;
    public uint layer;
    public int item;
}

/// <summary>
/// Sorts draws byte by byte, which takes time in proportion to their number. Bytes in which all keys agree, usually most
/// of them, are skipped.
/// </summary>
sealed class DrawOrder
{
    const int KeyBytes = 8;
    const int LayerBytes = 4;

    OrderedDraw[] draws = new OrderedDraw[256];
    OrderedDraw[] spare = new OrderedDraw[256];

    public int Count { get; private set; }

    public ReadOnlySpan<OrderedDraw> Draws => draws.AsSpan(0, Count);

    public void Clear() => Count = 0;

    public void Add(ulong key, uint layer, int item)
    {
        if (Count == draws.Length)
        {
            Array.Resize(ref draws, Count * 2);
            spare = new OrderedDraw[Count * 2];
        }
        ref OrderedDraw draw = ref draws[Count++];
        draw.key = key;
        draw.layer = layer;
        draw.item = item;
    }

    public void Sort()
    {
        if (Count < 2)
            return;
        ulong keyBits = 0;
        uint layerBits = 0;
        OrderedDraw first = draws[0];
        foreach (ref readonly OrderedDraw draw in Draws)
        {
            keyBits |= draw.key ^ first.key;
            layerBits |= draw.layer ^ first.layer;
        }
        for (int i = 0; i < KeyBytes; i++)
        {
            if ((keyBits >> i * 8 & 0xFF) != 0)
                SortByByte(i);
        }
        for (int i = 0; i < LayerBytes; i++)
        {
            if ((layerBits >> i * 8 & 0xFF) != 0)
                SortByByte(KeyBytes + i);
        }
    }

    void SortByByte(int offset)
    {
        Span<int> places = stackalloc int[256];
        places.Clear();
        Span<OrderedDraw> from = draws.AsSpan(0, Count);
        Span<OrderedDraw> to = spare.AsSpan(0, Count);
        foreach (ref OrderedDraw draw in from)
            places[ByteAt(ref draw, offset)]++;
        int next = 0;
        foreach (ref int place in places)
            (place, next) = (next, next + place);
        foreach (ref OrderedDraw draw in from)
            to[places[ByteAt(ref draw, offset)]++] = draw;
        (draws, spare) = (spare, draws);
    }

    static byte ByteAt(ref OrderedDraw draw, int offset) =>
        offset < KeyBytes ? (byte)(draw.key >> offset * 8) : (byte)(draw.layer >> (offset - KeyBytes) * 8);
}
