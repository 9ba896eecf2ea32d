using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Manages the pages of one type of terrain data, such as colors: which pages are requested, which have tiles, and which must be
/// painted next.
/// </summary>
public sealed class VirtualTextureSpace
{
    /// <summary>The number of levels by which a page can be coarser than requested without a visible difference.</summary>
    const int LevelTolerance = 1;

    readonly TexturePageTable table;
    readonly PhysicalPagePool pool;

    // The requested pages without duplicates, and the pages that have no tile yet, including larger pages around them.
    readonly HashSet<TexturePage> visitedPages = [];
    readonly List<(TexturePage Page, RVTRequest Request)> requestedPages = [];
    readonly List<(TexturePage Page, RVTRequest Request)> missingPages = [];

    // Pages that could not be painted. The next larger page is displayed there.
    readonly HashSet<TexturePage> failedPages = [];
    string lastError = "";
    bool hasUncoveredPages;
    Texture2D? pageTableTexture;
    Vector2Int center;

    public VirtualTextureSpace(RVTPararms settings, VirtualTexturePhysicalSpace tiles)
    {
        (Settings, Tiles) = (settings, tiles);
        int coarsestLevel = int.Log2(settings.pageTableSize);
        MaxLevel = settings.maxMipLevel < 0 ? coarsestLevel : int.Min(settings.maxMipLevel, coarsestLevel);
        table = new(settings.pageTableSize, MaxLevel, settings.tilesPerSide);
        pool = new(settings.tilesPerSide * settings.tilesPerSide);
    }

    public RVTPararms Settings { get; }
    public VirtualTexturePhysicalSpace Tiles { get; }

    /// <summary>Gets the level of the largest pages.</summary>
    public int MaxLevel { get; }

    /// <summary>
    /// Gets whether the tiles, including those that are still queued for painting, can display the visible terrain. Otherwise
    /// the material layers should be blended. For streamed terrain, always true after an update.
    /// </summary>
    public bool IsComplete { get; private set; }

    /// <summary>Gets whether tiles may be missing even if <see cref="IsComplete"/> is true.</summary>
    public bool HasGaps => failedPages.Count > 0 || hasUncoveredPages;

    /// <summary>Returns whether the page has its own tile.</summary>
    internal bool HasTile(TexturePage page) => table.FindTile(page) >= 0;

    /// <summary>Gets or sets whether the tiles on the GPU can display the visible terrain.</summary>
    public bool IsDisplayable { get; set; }

    /// <summary>Gets whether results of the last update have not been uploaded to the GPU yet.</summary>
    public bool PendingData => !Tiles.UploadTiles.IsEmpty || table.HasChanged || HasClipMap && center != UploadedCenter;

    /// <summary>Gets whether the GPU has the windows of a <see cref="ClipMap"/> instead of the complete page table.</summary>
    public bool HasClipMap => Settings.pageTableType == PageTableType.ClipMap;

    /// <summary>Gets the center of the clipmap windows on the GPU, in pages of level 0.</summary>
    public Vector2Int UploadedCenter { get; private set; }

    public Texture2D PageTable => pageTableTexture.Exists() ? pageTableTexture : pageTableTexture = CreatePageTable();

    /// <summary>Sets the position of the camera in pages of level 0. Called by the worker.</summary>
    public void SetCameraPosition(Vector2Int position) => center = position;

    /// <summary>
    /// Assigns tiles to requested pages that have none, starting with the largest pages. Distant pages come last. Called by the
    /// worker.
    /// </summary>
    public void AssignTiles(RVTRequest?[] requests, int frame)
    {
        CollectRequests(requests);
        int levelOffset = GetLevelOffset();
        visitedPages.Clear();
        missingPages.Clear();
        hasUncoveredPages = false;
        foreach (var (page, request) in requestedPages)
            MarkUsed(page.GetContainingPage(int.Min(page.Level + levelOffset, MaxLevel)), request, frame);
        int queuedCount = QueueMissingPages(frame);
        // If there are no requests, terrain may exist that has not been registered yet.
        bool hasQueuedAll = requestedPages.Count > 0 && queuedCount == missingPages.Count;
        IsComplete = Settings.isStreamed || hasQueuedAll || IsComplete && !IsVisiblyCoarser(levelOffset);
    }

    /// <summary>Queues as many pages as can be painted in a frame. Pages whose files are not loaded are skipped.</summary>
    int QueueMissingPages(int frame)
    {
        int queuedCount = 0;
        for (int iteration = 0; iteration < 2 * (MaxLevel + 1); iteration++)
        {
            bool isDistant = iteration > MaxLevel;
            int level = MaxLevel - iteration % (MaxLevel + 1);
            foreach (var (page, request) in missingPages)
            {
                if (page.Level != level || request.isDistant != isDistant)
                    continue;
                if (queuedCount == VirtualTextureSystem.MaxRequestDataPerFrame || !pool.AnyFreeAvailable(frame))
                    return queuedCount;
                if (QueuePage(page, request, frame))
                    queuedCount++;
            }
        }
        return queuedCount;
    }

    /// <summary>
    /// Removes the tiles of all pages that overlap a rectangle of level 0 pages, so that they are painted again when they are
    /// requested.
    /// </summary>
    public void Invalidate(RectInt region)
    {
        for (int tile = 0; tile < pool.NumPages; tile++)
            if (pool.GetPage(tile) is { } page && Overlaps(page, region))
                FreeTile(page, tile);
        failedPages.RemoveWhere(page => Overlaps(page, region));
    }

    public void InvalidateAll()
    {
        Tiles.ClearUploadTiles();
        pool.EvictAllPages();
        table.Clear();
        failedPages.Clear();
        IsComplete = false;
    }

    /// <summary>
    /// Removes a tile that cannot be painted. The next larger page is displayed instead. Must be called on the main thread.
    /// </summary>
    public void RejectTile(TileEntry tile, string reason)
    {
        FreeTile(tile.page, tile.pAddress);
        MarkFailed(tile.page, reason);
    }

    /// <summary>Updates the page table on the GPU after the tiles were painted. Must be called on the main thread.</summary>
    public void UploadPageTable()
    {
        Tiles.ClearUploadTiles();
        UploadedCenter = center;
        if (HasClipMap)
            table.WriteClipMap(PageTable, center);
        else
            table.Write(PageTable);
    }

    public void Dispose()
    {
        InvalidateAll();
        IsDisplayable = false;
        Tiles.Dispose();
        Engine.Object.DestroyImmediate(pageTableTexture);
    }

    /// <summary>Collects the requested pages without duplicates and ignores pages outside of the terrain.</summary>
    void CollectRequests(RVTRequest?[] requests)
    {
        visitedPages.Clear();
        requestedPages.Clear();
        foreach (RVTRequest? request in requests)
        {
            if (request is null)
                break;
            int level = int.Min(request.mipLevel, MaxLevel);
            TexturePage page = new TexturePage(
                0,
                (int)request.vAddress & 0xFFF,
                (int)request.vAddress >> 12 & 0xFFF
            ).GetContainingPage(level);
            if (table.Contains(page) && visitedPages.Add(page))
                requestedPages.Add((page, request));
        }
    }

    /// <summary>Returns the number of levels by which all pages must be coarser, so that there are enough tiles.</summary>
    int GetLevelOffset()
    {
        int levelOffset = 0;
        // The larger pages around the requested ones need another third of the tiles.
        for (int pageCount = requestedPages.Count + requestedPages.Count / 3; pageCount > pool.NumPages; pageCount /= 4)
            levelOffset++;
        return levelOffset;
    }

    /// <summary>
    /// Marks the tiles of a page and of the larger pages around it as used. If the page has no tile, it is requested, together
    /// with the larger pages up to the first one that has a tile. Larger pages are painted first and displayed until the
    /// smaller ones are ready.
    /// </summary>
    void MarkUsed(TexturePage page, RVTRequest request, int frame)
    {
        bool isCovered = false;
        for (int level = page.Level; level <= MaxLevel; level++)
        {
            TexturePage containingPage = page.GetContainingPage(level);
            int tile = table.FindTile(containingPage);
            if (tile >= 0)
                pool.UpdateUsage(frame, tile);
            else if (!isCovered && !failedPages.Contains(containingPage) && visitedPages.Add(containingPage))
                missingPages.Add((containingPage, request));
            isCovered |= tile >= 0;
        }
        hasUncoveredPages |= !isCovered && Settings.isStreamed;
    }

    /// <summary>Queues a page for painting. Returns false if its data is not loaded yet.</summary>
    bool QueuePage(TexturePage page, RVTRequest request, int frame)
    {
        try
        {
            if (Tiles.RequestData(page, request) is not { } tile)
                return false;
            tile.pAddress = pool.VTAlloc(frame, page, out TexturePage? previousPage);
            if (previousPage is { } replacedPage)
                table.Unmap(replacedPage);
            table.Map(page, tile.pAddress);
        }
        catch (Exception e)
        {
            MarkFailed(page, e.Message);
        }
        return true;
    }

    /// <summary>Returns whether a requested page is displayed so coarsely that the difference is visible.</summary>
    bool IsVisiblyCoarser(int levelOffset)
    {
        foreach (var (page, _) in requestedPages)
        {
            int level = int.Min(page.Level + levelOffset, MaxLevel);
            while (level <= MaxLevel && failedPages.Contains(page.GetContainingPage(level)))
                level++;
            int coarsestLevel = int.Min(level + LevelTolerance, MaxLevel);
            while (level <= coarsestLevel && table.FindTile(page.GetContainingPage(level)) < 0)
                level++;
            if (level > coarsestLevel)
                return true;
        }
        return false;
    }

    void FreeTile(TexturePage page, int tile)
    {
        table.Unmap(page);
        pool.Free(tile);
    }

    void MarkFailed(TexturePage page, string reason)
    {
        failedPages.Add(page);
        if (reason != lastError)
            Debug.LogError($"Cannot paint the terrain at {page}: {reason}");
        lastError = reason;
    }

    static bool Overlaps(TexturePage page, RectInt region) =>
        page.X < region.xMax && page.Z < region.yMax && page.X + page.Size > region.x && page.Z + page.Size > region.y;

    Texture2D CreatePageTable()
    {
        table.MarkAllChanged();
        int coarsestSize = Settings.pageTableSize >> MaxLevel;
        var (width, height) = HasClipMap
            ? (int.Max(ClipMap.WindowSize, coarsestSize), ClipMap.WindowSize * MaxLevel + coarsestSize)
            : (Settings.pageTableSize, table.Height);
        Texture2D texture = new(width, height, GraphicsFormat.R16_UInt) { name = "PageTable" };
        TexturePageTable.ClearTexture(texture);
        return texture;
    }
}
