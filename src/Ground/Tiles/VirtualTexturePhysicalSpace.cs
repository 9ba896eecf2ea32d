using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The textures that hold the tiles of one content, and the tiles that are still to be painted.</summary>
public sealed class VirtualTexturePhysicalSpace
{
    /// <summary>An entry of the page table has 6 bits for it.</summary>
    const int MostTilesPerSide = 64;

    readonly RVTPararms settings;
    readonly Vector2 origin;
    readonly LoadHeightDelegate? loadHeight;
    readonly LoadMaterialDelegate? loadMaterial;
    RenderTexture[]? textures;

    // As many as one update asks for, used again and again.
    readonly TileEntry[] tiles = new TileEntry[VirtualTextureSystem.MaxRequestDataPerFrame];
    int waiting;

    public VirtualTexturePhysicalSpace(
        RVTPararms settings,
        Vector2 origin,
        LoadHeightDelegate? loadHeight,
        LoadMaterialDelegate? loadMaterial
    )
    {
        (this.settings, this.origin, this.loadHeight, this.loadMaterial) = (settings, origin, loadHeight, loadMaterial);
        if (settings.tilesPerSide is < 1 or > MostTilesPerSide)
            throw new ArgumentException($"{settings.tilesPerSide} tiles along a side of a texture", nameof(settings));
    }

    /// <summary>One for each layer of the content.</summary>
    public RenderTexture[] Textures => textures ??= MakeTextures();

    public Vector2 HeightRange => settings.heightRange;
    public Vector2 ShadedFrom => settings.shadedFrom;

    /// <summary>The side of a tile with its border.</summary>
    public int TileTexels => settings.tileSize + 2 * settings.borderSize;

    public bool ContentWorldHeight =>
        settings.contentType is VirtualTextureContent.WorldHeight or VirtualTextureContent.WorldHeightNormal;

    /// <summary>The tiles come from files as they are. No painter is needed, only a copy.</summary>
    public bool IsCopied => loadHeight is not null;

    /// <summary>The tiles that are to be painted.</summary>
    public ReadOnlySpan<TileEntry> UploadTiles => tiles.AsSpan(0, waiting);

    /// <summary>
    /// Finds out what a page looks like. Whoever gives its material may fail; then there is nothing new to paint. Null while the file that
    /// tells it is not here.
    /// </summary>
    public TileEntry? RequestData(TexturePage page, RVTRequest request)
    {
        TileEntry tile = tiles[waiting] ??= new();
        if (ContentWorldHeight)
            tile.heightmap = loadHeight?.Invoke(page.X, page.Z, page.Level);
        else
            tile.matData = loadMaterial?.Invoke(page.X, page.Z, page.Level, out tile.itemInfo);
        if (settings.isFromFiles && tile is { heightmap: null, matData: null })
            return null;
        tile.page = page;
        float border = (float)settings.borderSize / settings.tileSize * page.Size;
        float side = page.Size + 2f * border;
        float cell = settings.terrainTileSize;
        tile.world = new(origin.x + (page.X - border) * cell, origin.y + (page.Z - border) * cell, side * cell, side * cell);
        int chunk = settings.chunkSizeInTiles;
        Vector2 scale = settings.uvScale / chunk;
        tile.uv = new((page.X % chunk - border) * scale.x, (page.Z % chunk - border) * scale.y, side * scale.x, side * scale.y);
        (tile.mat, tile.normalMap, tile.mesh, tile.worldMat) = (request.mat, request.normalMap, request.mesh, request.worldMat);
        waiting++;
        return tile;
    }

    /// <summary>
    /// Has the device make the next of the textures, and tells whether it has all. They are so large that players would feel a frame with
    /// several.
    /// </summary>
    public bool MakeRoom()
    {
        Array.Find(Textures, texture => !texture.IsCreated())?.Create();
        return Array.TrueForAll(Textures, texture => texture.IsCreated());
    }

    /// <summary>All of them are painted, or are not wanted any more.</summary>
    public void ClearUploadTiles()
    {
        foreach (TileEntry tile in UploadTiles)
            tile.Clear();
        waiting = 0;
    }

    /// <summary>Where a tile lies in the textures, in texels.</summary>
    public Rect PlaceOf(int tile) =>
        new(tile % settings.tilesPerSide * TileTexels, tile / settings.tilesPerSide * TileTexels, TileTexels, TileTexels);

    /// <summary>
    /// Gives the textures back. Whoever paints again gets new ones, or these: where one scene follows another, its ground need not wait for
    /// the device.
    /// </summary>
    public void Dispose()
    {
        ClearUploadTiles();
        Array.ForEach(textures ?? [], RenderTexture.ReleaseTemporary);
        textures = null;
    }

    RenderTexture[] MakeTextures()
    {
        int side = settings.tilesPerSide * TileTexels;
        return Array.ConvertAll(
            VirtualTextureConfig.LayersOf(settings.contentType),
            format => RenderTexture.GetTemporary(new(side, side, format, 0))
        );
    }
}
