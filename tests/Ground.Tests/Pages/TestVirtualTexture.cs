using System.Runtime.InteropServices;
using NimbraRenderer.RVT;

namespace GroundTests.Pages;

/// <summary>
/// A virtual texture whose painted tiles are recorded instead of drawn. Tests look up pages as the shader does.
/// </summary>
sealed class TestVirtualTexture
{
    const int Size = 64;

    readonly VirtualTextureSystem system = new();
    readonly Dictionary<int, TexturePage> tilePages = [];
    readonly int tilesPerSide;
    ushort[] pageTable = [];
    int updateCount;

    public TestVirtualTexture(int tilesPerSide, LoadMaterialDelegate? loadMaterial = null)
    {
        this.tilesPerSide = tilesPerSide;
        RVTPararms settings = new()
        {
            pageTableSize = Size,
            tilesPerSide = tilesPerSide,
            terrainTileSize = 2,
            maxMipLevel = 4,
        };
        system.CreateVirtualTexture(settings, null, loadMaterial);
    }

    public VirtualTextureSystem System => system;
    public VirtualTextureSpace Space => system.GetSpace(0);

    /// <summary>The pages that the last update painted.</summary>
    public List<TexturePage> PaintedPages { get; } = [];

    /// <summary>
    /// Runs the worker's update and paints the tiles. Tiles for which <paramref name="isBroken"/> returns true fail.
    /// </summary>
    public void Update(
        IEnumerable<TexturePage> visiblePages,
        Predicate<TexturePage>? isBroken = null,
        IEnumerable<TexturePage>? distantPages = null
    )
    {
        RVTRequest[] requests =
        [
            .. (distantPages ?? []).Select(page => Request(page, true)),
            .. visiblePages.Select(page => Request(page)),
        ];
        system.SetRequestData(0, requests);
        system.Update(++updateCount);
        PaintedPages.Clear();
        foreach (TileEntry tile in Space.Tiles.UploadTiles)
            if (isBroken?.Invoke(tile.page) == true)
                Space.RejectTile(tile, "it is broken");
            else
            {
                tilePages[tile.pAddress] = tile.page;
                PaintedPages.Add(tile.page);
            }
        Publish();
    }

    public void Publish()
    {
        Space.UploadPageTable();
        pageTable = MemoryMarshal.Cast<byte, ushort>(Space.PageTable.GetRawTextureData()).ToArray();
    }

    /// <summary>
    /// Returns the page that is displayed at a position for a level of detail, or null if there is none. Fails if the tile
    /// contains another position.
    /// </summary>
    public TexturePage? DisplayedPage(int x, int z, int level = 0)
    {
        ushort entry = pageTable[(2 * Size - (2 * Size >> level) + (z >> level)) * Size + (x >> level)];
        if (entry == TexturePageTable.None)
            return null;
        TexturePage page = tilePages[(entry >> 4 & 63) + (entry >> 10) * tilesPerSide];
        Assert.Equal(new TexturePage(0, x, z).GetContainingPage(page.Level), page);
        Assert.Equal(entry & 15, page.Level);
        Assert.True(page.Level >= level);
        return page;
    }

    public void CheckAllPages()
    {
        for (int level = 0; level <= 4; level++)
        for (int z = 0; z < Size; z += 1 << level)
        for (int x = 0; x < Size; x += 1 << level)
            DisplayedPage(x, z, level);
    }

    static RVTRequest Request(TexturePage page, bool isDistant = false) =>
        new()
        {
            vAddress = RVTRequest.Address(page.X, page.Z),
            mipLevel = (byte)page.Level,
            isDistant = isDistant,
        };

    public static IEnumerable<TexturePage> PageSquare(int level, int x, int z, int sideLength) =>
        from row in Enumerable.Range(0, sideLength)
        from column in Enumerable.Range(0, sideLength)
        select new TexturePage(level, x + (column << level), z + (row << level));
}
