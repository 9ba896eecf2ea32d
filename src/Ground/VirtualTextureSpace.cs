using Engine;

namespace NimbraRenderer.RVT;

/// <summary>One content of the ground, such as its colours: which pages are needed, which are there, and what is painted next.</summary>
public sealed class VirtualTextureSpace
{
    /// <summary>Ground that is shown by pages of the next level looks the same from where that happens.</summary>
    const int LevelsUnseen = 1;

    readonly TexturePageTable table;
    readonly PhysicalPagePool pool;

    // The pages that are asked for, each once, and those of them and around them that are missing.
    readonly HashSet<TexturePage> seen = [];
    readonly List<(TexturePage Page, RVTRequest Request)> wanted = [];
    readonly List<(TexturePage Page, RVTRequest Request)> missing = [];

    // What could not be painted. The ground shows the next larger page there.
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

    /// <summary>The level of the largest pages.</summary>
    public int MaxLevel { get; }

    /// <summary>What is seen can be shown by the tiles, once they are painted. Otherwise the ground is better blended as it is drawn.</summary>
    public bool IsComplete { get; private set; }

    /// <summary>The tiles may not show all that is seen, even so.</summary>
    public bool HasGaps => faulty.Count > 0 || someUnseen;

    /// <summary>The page has a tile of its own.</summary>
    internal bool Shows(TexturePage page) => table.Find(page) >= 0;

    /// <summary>For whoever draws the ground: the same for what the graphics device has now.</summary>
    public bool IsShown { get; set; }

    /// <summary>The graphics device does not have yet what the last update has found.</summary>
    public bool PendingData => !Tiles.UploadTiles.IsEmpty || table.HasChanged || HasClipMap && center != ShownCenter;

    /// <summary>The graphics device has the windows of a <see cref="ClipMap"/> in the place of the whole page table.</summary>
    public bool HasClipMap => Settings.pageTableType == PageTableType.ClipMap;

    /// <summary>Where those windows are around, in pages of level 0.</summary>
    public Vector2Int ShownCenter { get; private set; }

    /// <summary>What the graphics device finds the tiles by.</summary>
    public Texture2D PageTable => picture.Exists() ? picture : picture = MakePicture();

    /// <summary>Worker: the camera is there now, in pages of level 0.</summary>
    public void LookFrom(Vector2Int place) => center = place;

    /// <summary>Worker: finds room for what is needed and missing, the largest pages first, and what is distant last.</summary>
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
        // Where nothing is asked for, there may still be ground of which nobody has told.
        bool hasAll = wanted.Count > 0 && served == missing.Count;
        IsComplete = Settings.isFromFiles || hasAll || IsComplete && !IsFarBehind(coarser);
    }

    /// <summary>As many as can be painted in a frame. Those that wait for a file do not hold up the others.</summary>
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

    /// <summary>Has the pages painted anew that touch a rectangle of level 0 pages.</summary>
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

    /// <summary>Main thread: the tile cannot be painted, so its page is shown by the next larger one from now on.</summary>
    public void GiveUp(TileEntry tile, string reason)
    {
        GiveUp(tile.page, tile.pAddress);
        NoteFault(tile.page, reason);
    }

    /// <summary>Main thread: the tiles are painted. Tells the graphics device where they are.</summary>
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

    /// <summary>Many requests can be for one page. What lies outside of the ground is left out.</summary>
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

    /// <summary>When more is seen than there are tiles for, everything is shown by larger pages, of which there are fewer.</summary>
    int LevelsToFit()
    {
        int levels = 0;
        // The larger pages around them take a third of the room.
        for (int pages = wanted.Count + wanted.Count / 3; pages > pool.NumPages; pages /= 4)
            levels++;
        return levels;
    }

    /// <summary>
    /// Keeps a page and those around it. Where nothing is there yet, the larger ones are painted too: they come first, and show the
    /// ground until the others follow.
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

    /// <summary>False when the page has to be asked for again.</summary>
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

    /// <summary>Something is shown so coarsely that one would see it.</summary>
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
