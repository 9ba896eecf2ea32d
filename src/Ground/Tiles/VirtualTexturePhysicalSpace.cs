using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The textures that contain the tiles of a <see cref="VirtualTextureSpace"/>, and the queue of tiles to paint.
/// </summary>
public sealed class VirtualTexturePhysicalSpace
{
    /// <summary>
    /// The maximum number of tiles along a side of the texture: an entry of the page table has 6 bits each for the column and
    /// the row.
    /// </summary>
    const int MaxTilesPerSide = 64;

    readonly RVTPararms settings;
    readonly Vector2 origin;
    readonly LoadHeightDelegate? loadHeight;
    readonly LoadMaterialDelegate? loadMaterial;
    RenderTexture[]? textures;

    // Reused entries for the tiles of one update.
    readonly TileEntry[] tiles = new TileEntry[VirtualTextureSystem.MaxRequestDataPerFrame];
    int queuedCount;

    public VirtualTexturePhysicalSpace(
        RVTPararms settings,
        Vector2 origin,
        LoadHeightDelegate? loadHeight,
        LoadMaterialDelegate? loadMaterial
    )
    {
        (this.settings, this.origin, this.loadHeight, this.loadMaterial) = (settings, origin, loadHeight, loadMaterial);
        if (settings.tilesPerSide is < 1 or > MaxTilesPerSide)
            throw new ArgumentException($"A texture cannot have {settings.tilesPerSide} tiles per side.", nameof(settings));
    }

    /// <summary>Gets the textures, one for each layer of the content.</summary>
    public RenderTexture[] Textures => textures ??= CreateTextures();

    public Vector2 HeightRange => settings.heightRange;
    public Vector2 ShaderOrigin => settings.shaderOrigin;

    /// <summary>Gets the side length of a tile in texels, including its border.</summary>
    public int TileSizeWithBorder => settings.tileSize + 2 * settings.borderSize;

    public bool ContentWorldHeight =>
        settings.contentType is VirtualTextureContent.WorldHeight or VirtualTextureContent.WorldHeightNormal;

    /// <summary>Gets whether tiles are copied from files instead of being painted.</summary>
    public bool IsCopied => loadHeight is not null;

    /// <summary>Gets the tiles that must be painted.</summary>
    public ReadOnlySpan<TileEntry> UploadTiles => tiles.AsSpan(0, queuedCount);

    /// <summary>
    /// Queues a page for painting. Returns null if its file is not loaded yet. If the volume's callback throws an exception,
    /// nothing is queued.
    /// </summary>
    public TileEntry? RequestData(TexturePage page, RVTRequest request)
    {
        TileEntry tile = tiles[queuedCount] ??= new();
        if (ContentWorldHeight)
            tile.heightmap = loadHeight?.Invoke(page.X, page.Z, page.Level);
        else
            tile.matData = loadMaterial?.Invoke(page.X, page.Z, page.Level, out tile.itemInfo);
        if (settings.isStreamed && tile is { heightmap: null, matData: null })
            return null;
        tile.page = page;
        float border = (float)settings.borderSize / settings.tileSize * page.Size;
        float size = page.Size + 2f * border;
        float tileSizeInWorld = settings.terrainTileSize;
        tile.world = new(
            origin.x + (page.X - border) * tileSizeInWorld,
            origin.y + (page.Z - border) * tileSizeInWorld,
            size * tileSizeInWorld,
            size * tileSizeInWorld
        );
        int chunkSize = settings.chunkSizeInTiles;
        Vector2 scale = settings.uvScale / chunkSize;
        tile.uv = new(
            (page.X % chunkSize - border) * scale.x,
            (page.Z % chunkSize - border) * scale.y,
            size * scale.x,
            size * scale.y
        );
        (tile.mat, tile.normalMap, tile.mesh, tile.worldMat) = (request.mat, request.normalMap, request.mesh, request.worldMat);
        queuedCount++;
        return tile;
    }

    /// <summary>
    /// Creates the next texture on the GPU and returns whether all of them exist. The textures are created in separate frames,
    /// because creating several at once would cause a visible delay.
    /// </summary>
    public bool CreateNextTexture()
    {
        Array.Find(Textures, texture => !texture.IsCreated())?.Create();
        return Array.TrueForAll(Textures, texture => texture.IsCreated());
    }

    /// <summary>Clears the queue after its tiles were painted or have become obsolete.</summary>
    public void ClearUploadTiles()
    {
        foreach (TileEntry tile in UploadTiles)
            tile.Clear();
        queuedCount = 0;
    }

    /// <summary>Returns the position of a tile in the textures, in texels.</summary>
    public Rect GetTileRect(int tile) =>
        new(
            tile % settings.tilesPerSide * TileSizeWithBorder,
            tile / settings.tilesPerSide * TileSizeWithBorder,
            TileSizeWithBorder,
            TileSizeWithBorder
        );

    /// <summary>Releases the textures to a pool. If another scene is loaded next, its terrain can use them immediately.</summary>
    public void Dispose()
    {
        ClearUploadTiles();
        Array.ForEach(textures ?? [], RenderTexture.ReleaseTemporary);
        textures = null;
    }

    RenderTexture[] CreateTextures()
    {
        int side = settings.tilesPerSide * TileSizeWithBorder;
        return Array.ConvertAll(
            VirtualTextureConfig.GetLayerFormats(settings.contentType),
            format => RenderTexture.GetTemporary(new(side, side, format, 0))
        );
    }
}
