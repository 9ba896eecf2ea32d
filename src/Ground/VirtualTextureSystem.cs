using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Returns the material of a page. Null means that the material of the request is used or, for streamed terrain, that the file is
/// not loaded yet. Called by the worker.
/// </summary>
/// <param name="x">The x coordinate of the page's minimum corner, in level 0 pages.</param>
/// <param name="decalRenderInfo">The items on the page in painting order.</param>
public delegate MatFileData? LoadMaterialDelegate(int x, int z, int mipLevel, out ItemRenderInfo[]? decalRenderInfo);

/// <summary>Returns the height map of a page, or null if it is not loaded yet. Called by the worker.</summary>
/// <param name="x">The x coordinate of the page's minimum corner, in level 0 pages.</param>
public delegate HeightData? LoadHeightDelegate(int x, int z, int mipLevel);

/// <summary>
/// A virtual texture for terrain: material layers and items are painted once into tiles, but only for the pages that the camera
/// needs. Only the worker may use the system while <see cref="m_Updated"/> is false, and only the main thread while it is true.
/// </summary>
public sealed class VirtualTextureSystem
{
    /// <summary>The maximum number of tiles that are painted per frame, which keeps the frame time stable.</summary>
    public const int MaxRequestDataPerFrame = 8;

    readonly List<VirtualTextureSpace> spaces = [];
    readonly List<RVTRequest?[]?> requests = [];
    volatile bool isRefreshing;

    /// <summary>Whether the worker is idle.</summary>
    public volatile bool m_Updated = true;

    /// <summary>
    /// Gets or sets whether the results of the worker are outdated, because the view or the loaded terrain has changed. Must be
    /// used on the main thread.
    /// </summary>
    public bool IsOutdated { get; set; }

    /// <summary>Whether the terrain can be rendered with tiles.</summary>
    public volatile bool m_EnableRVT;

    /// <summary>Whether no camera needs painted tiles. Height maps that are copied from files are still updated.</summary>
    public volatile bool IsWithoutTiles;

    /// <summary>Gets or sets whether the renderer of the main camera paints tiles. Must be used on the main thread.</summary>
    public bool HasPainter { get; set; } = true;
    public volatile bool m_ExitThread;

    /// <summary>
    /// The corner of the terrain in the coordinates of its shader (x and y), and the reciprocal of the terrain's side length (z
    /// and w). Must be set before the spaces are created.
    /// </summary>
    public Vector4 PackedVTOriginUniform;

    /// <summary>Gets a pool of requests that are valid until the end of <see cref="Update"/>.</summary>
    public FrameRVTRequestPool FrameRequests { get; } = new();

    /// <summary>Adds a virtual texture space and returns its index.</summary>
    public int CreateVirtualTexture(
        RVTPararms rvtParams,
        LoadHeightDelegate? loadHeightCallback,
        LoadMaterialDelegate? loadMatCallback
    )
    {
        var origin = new Vector2(PackedVTOriginUniform.x, PackedVTOriginUniform.y);
        spaces.Add(new(rvtParams, new(rvtParams, origin, loadHeightCallback, loadMatCallback)));
        requests.Add(null);
        return spaces.Count - 1;
    }

    public int SpaceCount() => spaces.Count;

    public VirtualTextureSpace GetSpace(int spaceID) => spaces[spaceID];

    /// <summary>
    /// Gets or sets the system of the active scene. Only its data is kept on the GPU. Must be used on the main thread.
    /// </summary>
    public static VirtualTextureSystem? Current { get; set; }

    /// <summary>Gets the cameras that render the terrain. Must be used on the main thread.</summary>
    public TerrainCameras Cameras { get; } = new();

    /// <summary>
    /// Gets whether this is the <see cref="Current"/> system and it provides height maps, which determine the shape of the
    /// terrain.
    /// </summary>
    public bool HasHeights => Current == this && spaces.Exists(static space => space.Tiles.ContentWorldHeight);

    /// <summary>Sets the requested pages of a space. The first null entry ends the list. Called by the worker.</summary>
    public void SetRequestData(int spaceID, RVTRequest?[] requestData) => requests[spaceID] ??= requestData;

    /// <summary>Assigns tiles to missing pages, starting with the coarsest. Called by the worker.</summary>
    public void Update(int frameCount)
    {
        if (isRefreshing)
        {
            isRefreshing = false;
            spaces.ForEach(static space => space.InvalidateAll());
        }
        for (int i = 0; i < spaces.Count; i++)
        {
            if (requests[i] is { } requestedPages)
                spaces[i].AssignTiles(requestedPages, frameCount);
            requests[i] = null;
        }
        FrameRequests.Free();
    }

    /// <summary>Returns whether results of the last update have not been uploaded to the GPU yet.</summary>
    public bool PendingData() => HasPendingData(isPainted: false) || !IsWithoutTiles && HasPendingData(isPainted: true);

    /// <summary>Returns whether tiles must be painted.</summary>
    public bool HasTilesToPaint() => !IsWithoutTiles && HasPendingData(isPainted: true);

    /// <summary>
    /// Removes all tiles from each space that still has tiles to paint, because no renderer will paint them. They are requested
    /// again later. Must be called on the main thread while the worker is idle.
    /// </summary>
    public void DropTilesToPaint()
    {
        foreach (VirtualTextureSpace space in spaces)
            if (!space.Tiles.IsCopied && !space.Tiles.UploadTiles.IsEmpty)
                space.InvalidateAll();
    }

    /// <summary>
    /// Removes the tiles in a rectangle after the terrain or its items have changed, so that they are painted again. Called by
    /// the worker, or by the main thread while the worker is idle.
    /// </summary>
    /// <param name="x">The minimum x coordinate of the rectangle. All values are in level 0 pages.</param>
    public void UnmapPages(int spaceID, int x, int z, int width, int height) =>
        spaces[spaceID].Invalidate(new(x, z, width, height));

    /// <summary>Gets whether the next update starts by removing all tiles.</summary>
    public bool IsRefreshing => isRefreshing;

    /// <summary>Removes all tiles at the next update, so that they are painted again.</summary>
    public void Refresh() => isRefreshing = true;

    /// <summary>Releases the textures. The worker must be idle.</summary>
    public void Dispose()
    {
        // Otherwise a camera that is still active would request the textures again.
        if (Current == this)
            Current = null;
        // The next renderer sets this property itself.
        HasPainter = true;
        // All pages must be requested again when the terrain becomes visible, even if the camera has not moved.
        Refresh();
        spaces.ForEach(static space => space.Dispose());
    }

    bool HasPendingData(bool isPainted)
    {
        foreach (VirtualTextureSpace space in spaces)
            if (space.Tiles.IsCopied != isPainted && space.PendingData)
                return true;
        return false;
    }
}
