namespace NimbraRenderer.RVT;

/// <summary>Tells which page lies in each tile, and which tile can be had for another: the one that was used longest ago.</summary>
public sealed class PhysicalPagePool
{
    const int LevelBits = 4;
    const long NeverUsed = -1;

    // The frame of the last use, and then the level: of what was used at the same time the finest goes first.
    readonly BinaryHeap<long> order;
    readonly TexturePage?[] pages;

    public PhysicalPagePool(int numPages)
    {
        order = new(numPages);
        pages = new TexturePage?[numPages];
        for (int tile = 0; tile < numPages; tile++)
            order.Add(NeverUsed, tile);
    }

    public int NumPages => pages.Length;

    public TexturePage? PageIn(int tile) => pages[tile];

    /// <summary>There is a tile that nobody has needed in this frame.</summary>
    public bool AnyFreeAvailable(int frame) => NumPages > 0 && order.GetKey(order.Top()) >> LevelBits != frame;

    /// <summary>Takes the tile that was used longest ago.</summary>
    /// <param name="former">What has lain there until now.</param>
    public int VTAlloc(int frame, TexturePage page, out TexturePage? former)
    {
        int tile = order.Top();
        former = pages[tile];
        pages[tile] = page;
        UpdateUsage(frame, tile);
        return tile;
    }

    public void UpdateUsage(int frame, int tile)
    {
        long key = (long)frame << LevelBits | (long)pages[tile]!.Value.Level;
        if (order.GetKey(tile) != key)
            order.Update(key, tile);
    }

    public void Free(int tile)
    {
        pages[tile] = null;
        order.Update(NeverUsed, tile);
    }

    public void EvictAllPages()
    {
        for (int tile = 0; tile < NumPages; tile++)
            Free(tile);
    }
}
