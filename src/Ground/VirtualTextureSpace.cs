using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Manages the pages of one type of terrain data, such as colors: which pages are requested, which have tiles, and which must be
/// painted next.
/// </summary>
public sealed class VirtualTextureSpace
{
    /// <summary>The number of levels by which a page can be coarser than requested without a visible difference.</summary>
    const int LevelsUnseen = 1;

    readonly TexturePageTable table;
    readonly PhysicalPagePool pool;

    // The requested pages without duplicates, and the pages that have no tile yet, including larger pages around them.
    readonly HashSet<TexturePage> seen = [];
    readonly List<(TexturePage Page, RVTRequest Request)> wanted = [];
    readonly List<(TexturePage Page, RVTRequest Request)> missing = [];

    // Pages that could not be painted. The next larger page is displayed there.
    readonly HashSet<TexturePage> faulty = [];
    string lastFault = "";
    bool someUnseen;
    Texture2D? picture;
    Vector2Int center;

    public VirtualTextureSpace(RVTPararms settings, VirtualTexturePhysicalSpace tiles)
    {
        (Settings, Tiles) = (settings, tiles);
        int largest = int.Log2(settings.pageTableSize);
        MaxLevel = settings.maxMipLevel < 0 ? largest : int.Min(settings.maxMipLevel, largest);
        table = new(settings.pageTableSize, MaxLevel, settings.tilesPerSide);
        pool = new(settings.tilesPerSide * settings.tilesPerSide);
    }

    public RVTPararms Settings { get; }
    public VirtualTexturePhysicalSpace Tiles { get; }

    /// <summary>Gets the level of the largest pages.</summary>
    public int MaxLevel { get; }

    /// <summary>
    /// Gets whether the tiles can display the visible terrain. Otherwise the material layers should be blended.
    /// </summary>
    public bool IsComplete { get; private set; }

    /// <summary>Gets whether tiles may be missing even if <see cref="IsComplete"/> is true.</summary>
    public bool HasGaps => faulty.Count > 0 || someUnseen;

    /// <summary>Returns whether the page has its own tile.</summary>
    internal bool Shows(TexturePage page) => table.Find(page) >= 0;

    /// <summary>Gets or sets whether the tiles on the GPU can display the visible terrain.</summary>
    public bool IsShown { get; set; }

    /// <summary>Gets whether results of the last update have not been uploaded to the GPU yet.</summary>
    public bool PendingData => !Tiles.UploadTiles.IsEmpty || table.HasChanged || HasClipMap && center != ShownCenter;

    /// <summary>Gets whether the GPU has the windows of a <see cref="ClipMap"/> instead of the complete page table.</summary>
    public bool HasClipMap => Settings.pageTableType == PageTableType.ClipMap;

    /// <summary>Gets the center of these windows in pages of level 0.</summary>
    public Vector2Int ShownCenter { get; private set; }

    /// <summary>Gets the page table texture.</summary>
    public Texture2D PageTable => picture.Exists() ? picture : picture = MakePicture();

    /// <summary>Sets the position of the camera in pages of level 0. Called by the worker.</summary>
    public void LookFrom(Vector2Int place) => center = place;

    /// <summary>
    /// Assigns tiles to requested pages that have none, starting with the largest pages. Distant pages come last. Called by the
    /// worker.
    /// </summary>
    public void Serve(RVTRequest?[] requests, int frame)
    {
        Gather(requests);
        int coarser = LevelsToFit();
        seen.Clear();
        missing.Clear();
        someUnseen = false;
        foreach (var (page, request) in wanted)
            Use(page.Within(int.Min(page.Level + coarser, MaxLevel)), request, frame);
        int served = PaintMissing(frame);
        // If there are no requests, terrain may exist that has not been registered yet.
        bool hasAll = wanted.Count > 0 && served == missing.Count;
        IsComplete = Settings.isFromFiles || hasAll || IsComplete && !IsFarBehind(coarser);
    }

    /// <summary>Queues as many pages as can be painted in a frame. Pages whose files are not loaded are skipped.</summary>
    int PaintMissing(int frame)
    {
        int served = 0;
        for (int turn = 0; turn < 2 * (MaxLevel + 1); turn++)
        {
            bool isDistant = turn > MaxLevel;
            int level = MaxLevel - turn % (MaxLevel + 1);
            foreach (var (page, request) in missing)
            {
                if (page.Level != level || request.isDistant != isDistant)
                    continue;
                if (served == VirtualTextureSystem.MaxRequestDataPerFrame || !pool.AnyFreeAvailable(frame))
                    return served;
                if (Paint(page, request, frame))
                    served++;
            }
        }
        return served;
    }

    /// <summary>Repaints all pages that overlap a rectangle of level 0 pages.</summary>
    public void Forget(RectInt part)
    {
        for (int tile = 0; tile < pool.NumPages; tile++)
            if (pool.PageIn(tile) is { } page && Touches(page, part))
                GiveUp(page, tile);
        faulty.RemoveWhere(page => Touches(page, part));
    }

    public void ForgetAll()
    {
        Tiles.ClearUploadTiles();
        pool.EvictAllPages();
        table.Clear();
        faulty.Clear();
        IsComplete = false;
    }

    /// <summary>
    /// Removes a tile that cannot be painted. The next larger page is displayed instead. Must be called on the main thread.
    /// </summary>
    public void GiveUp(TileEntry tile, string reason)
    {
        GiveUp(tile.page, tile.pAddress);
        NoteFault(tile.page, reason);
    }

    /// <summary>Updates the page table on the GPU after the tiles were painted. Must be called on the main thread.</summary>
    public void Publish()
    {
        Tiles.ClearUploadTiles();
        ShownCenter = center;
        if (HasClipMap)
            table.WriteClipMap(PageTable, center);
        else
            table.Write(PageTable);
    }

    public void Dispose()
    {
        ForgetAll();
        IsShown = false;
        Tiles.Dispose();
        Engine.Object.DestroyImmediate(picture);
    }

    /// <summary>Collects the requested pages without duplicates and ignores pages outside of the terrain.</summary>
    void Gather(RVTRequest?[] requests)
    {
        seen.Clear();
        wanted.Clear();
        foreach (RVTRequest? request in requests)
        {
            if (request is null)
                break;
            int level = int.Min(request.mipLevel, MaxLevel);
            TexturePage page = new TexturePage(0, (int)request.vAddress & 0xFFF, (int)request.vAddress >> 12 & 0xFFF).Within(
                level
            );
            if (table.Contains(page) && seen.Add(page))
                wanted.Add((page, request));
        }
    }

    /// <summary>Returns the number of levels by which all pages must be coarser, so that there are enough tiles.</summary>
    int LevelsToFit()
    {
        int levels = 0;
        // The larger pages around the requested ones need another third of the tiles.
        for (int pages = wanted.Count + wanted.Count / 3; pages > pool.NumPages; pages /= 4)
            levels++;
        return levels;
    }

    /// <summary>
    /// Marks the tile of a page and of the larger pages around it as used. If none of them has a tile, the larger pages are
    /// requested as well. They are painted first and displayed until the others are ready.
    /// </summary>
    void Use(TexturePage page, RVTRequest request, int frame)
    {
        bool isShown = false;
        for (int level = page.Level; level <= MaxLevel; level++)
        {
            TexturePage around = page.Within(level);
            int tile = table.Find(around);
            if (tile >= 0)
                pool.UpdateUsage(frame, tile);
            else if (!isShown && !faulty.Contains(around) && seen.Add(around))
                missing.Add((around, request));
            isShown |= tile >= 0;
        }
        someUnseen |= !isShown && Settings.isFromFiles;
    }

    /// <summary>Queues a page for painting. Returns false if the page must be requested again.</summary>
    bool Paint(TexturePage page, RVTRequest request, int frame)
    {
        try
        {
            if (Tiles.RequestData(page, request) is not { } tile)
                return false;
            tile.pAddress = pool.VTAlloc(frame, page, out TexturePage? former);
            if (former is { } other)
                table.Unmap(other);
            table.Map(page, tile.pAddress);
        }
        catch (Exception e)
        {
            NoteFault(page, e.Message);
        }
        return true;
    }

    /// <summary>Returns whether a page is displayed so coarsely that the difference is visible.</summary>
    bool IsFarBehind(int coarser)
    {
        foreach (var (page, _) in wanted)
        {
            int level = int.Min(page.Level + coarser, MaxLevel);
            while (level <= MaxLevel && faulty.Contains(page.Within(level)))
                level++;
            int most = int.Min(level + LevelsUnseen, MaxLevel);
            while (level <= most && table.Find(page.Within(level)) < 0)
                level++;
            if (level > most)
                return true;
        }
        return false;
    }

    void GiveUp(TexturePage page, int tile)
    {
        table.Unmap(page);
        pool.Free(tile);
    }

    void NoteFault(TexturePage page, string reason)
    {
        faulty.Add(page);
        if (reason != lastFault)
            Debug.LogError($"The ground at {page} cannot be painted: {reason}");
        lastFault = reason;
    }

    static bool Touches(TexturePage page, RectInt part) =>
        page.X < part.xMax && page.Z < part.yMax && page.X + page.Size > part.x && page.Z + page.Size > part.y;

    Texture2D MakePicture()
    {
        table.ChangeAll();
        int coarsest = Settings.pageTableSize >> MaxLevel;
        var (width, height) = HasClipMap
            ? (int.Max(ClipMap.Side, coarsest), ClipMap.Side * MaxLevel + coarsest)
            : (Settings.pageTableSize, table.Height);
        Texture2D empty = new(width, height, GraphicsFormat.R16_UInt) { name = "PageTable" };
        TexturePageTable.WriteNothing(empty);
        return empty;
    }
}
