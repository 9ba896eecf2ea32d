namespace NimbraRenderer.RVT;

/// <summary>Assigns tiles to pages and replaces the least recently used pages.</summary>
public sealed class PhysicalPagePool
{
    const int LevelBits = 4;
    const long NeverUsed = -1;

    // The keys consist of the frame of the last use and the level, so that the finest of equally old pages is replaced first.
    readonly BinaryHeap<long> usageHeap;
    readonly TexturePage?[] pages;

    public PhysicalPagePool(int numPages)
    {
        usageHeap = new(numPages);
        pages = new TexturePage?[numPages];
        for (int tile = 0; tile < numPages; tile++)
            usageHeap.Add(NeverUsed, tile);
    }

    public int NumPages => pages.Length;

    public TexturePage? GetPage(int tile) => pages[tile];

    /// <summary>Returns whether at least one tile has not been used in the given frame yet.</summary>
    public bool AnyFreeAvailable(int frame) => NumPages > 0 && usageHeap.GetKey(usageHeap.Top()) >> LevelBits != frame;

    /// <summary>Assigns the least recently used tile to a page and returns its index.</summary>
    /// <param name="previousPage">The page that the tile contained before, or null.</param>
    public int VTAlloc(int frame, TexturePage page, out TexturePage? previousPage)
    {
        int tile = usageHeap.Top();
        previousPage = pages[tile];
        pages[tile] = page;
        UpdateUsage(frame, tile);
        return tile;
    }

    public void UpdateUsage(int frame, int tile)
    {
        long key = (long)frame << LevelBits | (long)pages[tile]!.Value.Level;
        if (usageHeap.GetKey(tile) != key)
            usageHeap.Update(key, tile);
    }

    public void Free(int tile)
    {
        pages[tile] = null;
        usageHeap.Update(NeverUsed, tile);
    }

    public void EvictAllPages()
    {
        for (int tile = 0; tile < NumPages; tile++)
            Free(tile);
    }
}
