using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

/// <summary>The terrain data that a volume provides.</summary>
public enum RuntimeVirtualTextureType
{
    AlbedoNormalRoughnessSpecular = 0,

    /// <summary>Colors and heights.</summary>
    AlbedoNormalRoughnessSpecular_WoldHeight = 1,
}

/// <summary>
/// The base class for the terrain of a scene: its size, its materials, and the pages that a camera sees. It is initialized on the
/// main thread and then used by the worker. Later changes by the main thread take effect with <see cref="ApplyChanges"/>.
/// </summary>
public abstract class RVTVolumeBase
{
    /// <summary>The maximum level of color pages for terrain whose materials are not streamed.</summary>
    protected const int CoarsestLevel = 5;

    /// <summary>The maximum number of pages per side: a request has 12 bits for each coordinate.</summary>
    protected const int MaxPagesPerSide = 4096;

    /// <summary>The maximum number of height tiles per side of their texture.</summary>
    const int MaxHeightTilesPerSide = 16;

    /// <summary>A texture size in texels that all GPUs support. It limits the number of tiles.</summary>
    const int MaxTextureSize = 8192;

    /// <summary>The side length of a chunk's height tile in texels, if heights are painted instead of streamed.</summary>
    const int HeightTileSize = 256;

    public string m_SceneName = "";

    /// <summary>
    /// The index of the <see cref="VirtualTextureSpace"/> for colors in the system, or -1 if it does not exist.
    /// </summary>
    public int m_ColorSpaceID = -1;

    /// <summary>
    /// The index of the <see cref="VirtualTextureSpace"/> for heights in the system, or -1 if it does not exist.
    /// </summary>
    public int m_HeightSpaceID = -1;

    /// <summary>The color pages that the last update requested. The first null entry ends the list.</summary>
    public readonly RVTRequest?[] m_ColorRequests = new RVTRequest?[4096];

    /// <summary>The height pages that the last update requested. The first null entry ends the list.</summary>
    public readonly RVTRequest?[] m_HeightRequests = new RVTRequest?[1024];

    /// <summary>Gets the GPU format of the page table for colors.</summary>
    public PageTableType PageTableType { get; init; }

    /// <summary>The maximum distance from the camera for each level of detail. The last level has no limit.</summary>
    public int[] LODSettings = [100, 200, 400, 1200];

    protected VirtualTextureSystem? System { get; private set; }
    int colorRequestCount;
    int heightRequestCount;

    /// <summary>Gets the size of a tile in texels, without its border.</summary>
    public int m_TileSize { get; protected set; } = 128;
    public int m_BorderSize { get; protected set; } = 4;

    /// <summary>Gets the level of the coarsest requested pages.</summary>
    public int m_MaxVTMipLevel { get; protected set; }

    /// <summary>Gets whether the volume was initialized successfully.</summary>
    public bool m_Valid { get; protected set; }

    /// <summary>Gets the corner of the map in world space.</summary>
    protected Vector3 m_Position { get; set; }

    /// <summary>Gets the side length of the area that the pages cover, including the part outside of the map.</summary>
    protected int m_MapSize { get; set; }
    protected float m_MapHeightScale { get; set; }

    /// <summary>Gets the world position (x and z) at which the coordinates of the terrain shader start.</summary>
    protected Vector2 ShaderOrigin { get; set; }

    /// <summary>Gets the number of level 0 pages along a side of the area that the pages cover.</summary>
    protected int m_PageTableSize { get; set; }

    /// <summary>Gets the number of level 0 pages along a side of a chunk.</summary>
    protected int m_ChunkSizeInTiles { get; set; }

    /// <summary>Creates the spaces of the virtual texture.</summary>
    public abstract void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType);

    /// <summary>Gets whether terrain was loaded that the worker does not know yet. Must be used on the main thread.</summary>
    public virtual bool HasPendingChanges => false;

    /// <summary>Applies all changes for the next update. Must be called on the main thread while the worker is idle.</summary>
    /// <returns>Whether there were any changes.</returns>
    public virtual bool ApplyChanges() => false;

    /// <summary>Determines which pages a camera sees. Called by the worker.</summary>
    /// <param name="pos">The position that needs the highest detail: the camera or the player.</param>
    public abstract void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat);

    /// <summary>Stops all background activities. The worker must have ended before.</summary>
    public virtual void Dispose() { }

    /// <summary>Shows or hides colored boxes for the tiles and chunks of the terrain. The worker must be idle.</summary>
    public virtual void ShowLODInfo(string scenename, bool show) { }

    /// <summary>Updates the colors of the boxes to the levels of detail of the last update.</summary>
    public virtual void UpdateLODInfo() { }

    protected static FrustumPlanes GetFrustumPlanes(in Matrix4x4 worldMat, in Matrix4x4 projMat) =>
        Math.CalcuateFrustum(projMat * worldMat.inverse);

    /// <summary>Clears the requests of the last update.</summary>
    protected void ClearRequests()
    {
        m_ColorRequests.AsSpan(0, colorRequestCount).Clear();
        m_HeightRequests.AsSpan(0, heightRequestCount).Clear();
        colorRequestCount = heightRequestCount = 0;
    }

    /// <summary>Adds color requests. If the list is full, the remaining pages are requested in a later update.</summary>
    /// <param name="terrain">The terrain to paint, unless its material is streamed from a file.</param>
    protected void RequestColors(ReadOnlySpan<RVTRequest> newRequests, TerrainInfo? terrain)
    {
        foreach (RVTRequest request in newRequests[..int.Min(newRequests.Length, m_ColorRequests.Length - colorRequestCount)])
        {
            request.mat = terrain?.material;
            request.normalMap = terrain?.normalMap;
            m_ColorRequests[colorRequestCount++] = request;
        }
    }

    /// <summary>Requests a single color page. Returns false if the list is full.</summary>
    protected bool RequestColors(int x, int z, int level)
    {
        if (colorRequestCount == m_ColorRequests.Length || System!.FrameRequests.Allocate() is not { } request)
            return false;
        (request.vAddress, request.mipLevel) = (RVTRequest.Address(x, z), (byte)level);
        m_ColorRequests[colorRequestCount++] = request;
        return true;
    }

    /// <summary>
    /// Adds requests for streamed height maps. If the list is full, the remaining height maps are requested in a later update.
    /// </summary>
    protected void RequestHeights(ReadOnlySpan<RVTRequest> newRequests)
    {
        foreach (RVTRequest request in newRequests[..int.Min(newRequests.Length, m_HeightRequests.Length - heightRequestCount)])
            m_HeightRequests[heightRequestCount++] = request;
    }

    /// <summary>Requests the heights of a chunk, whose coordinates are relative to the corner of the map.</summary>
    protected void RequestHeights(int chunkX, int chunkZ, TerrainInfo terrain)
    {
        if (
            m_HeightSpaceID < 0
            || heightRequestCount == m_HeightRequests.Length
            || System!.FrameRequests.Allocate() is not { } request
        )
            return;
        request.vAddress = RVTRequest.Address(chunkX, chunkZ);
        request.mipLevel = 0;
        (request.mat, request.mesh, request.worldMat) = (terrain.material, terrain.mesh, terrain.worldMat);
        m_HeightRequests[heightRequestCount++] = request;
    }

    /// <summary>
    /// Creates the virtual texture spaces for colors and, if <paramref name="rvtType"/> includes them, heights. Each chunk has
    /// one height page; streamed height maps have coarser pages as well.
    /// </summary>
    /// <param name="tileSize">The side length of a tile in world units.</param>
    /// <param name="uvScale">
    /// The texture coordinates at the end of a chunk's pages. They exceed 1 if the pages extend beyond the terrain.
    /// </param>
    protected void CreateSpaces(
        VirtualTextureSystem sys,
        RuntimeVirtualTextureType rvtType,
        int tileSize,
        Vector2 uvScale,
        LoadMaterialDelegate loadMaterial,
        HeightmapFiles? heightFiles = null
    )
    {
        bool isStreamed = heightFiles is not null;
        System = sys;
        sys.PackedVTOriginUniform = new(
            m_Position.x - ShaderOrigin.x,
            m_Position.z - ShaderOrigin.y,
            1f / m_MapSize,
            1f / m_MapSize
        );
        Vector2 heightRange = new(m_MapHeightScale, m_Position.y);
        if (rvtType == RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight)
        {
            RVTPararms heightSettings = new()
            {
                terrainTileSize = tileSize * m_ChunkSizeInTiles,
                tileSize = heightFiles?.TileSize ?? HeightTileSize,
                borderSize = VirtualTextureConfig.VirtualHeightmapBorderSize,
                pageTableSize = m_PageTableSize / m_ChunkSizeInTiles,
                tilesPerSide = int.Min(m_PageTableSize / m_ChunkSizeInTiles, MaxHeightTilesPerSide),
                maxMipLevel = heightFiles?.MaxLevel ?? 0,
                heightRange = heightRange,
                shaderOrigin = ShaderOrigin,
                contentType = VirtualTextureContent.WorldHeight,
                isStreamed = isStreamed,
            };
            m_HeightSpaceID = sys.CreateVirtualTexture(heightSettings, heightFiles?.Load, null);
        }
        RVTPararms colorSettings = new()
        {
            terrainTileSize = tileSize,
            chunkSizeInTiles = m_ChunkSizeInTiles,
            uvScale = uvScale,
            tileSize = m_TileSize,
            borderSize = m_BorderSize,
            tilesPerSide = int.Clamp(MaxTextureSize / (m_TileSize + 2 * m_BorderSize), 1, RVTPararms.DefaultTilesPerSide),
            pageTableSize = m_PageTableSize,
            maxMipLevel = m_MaxVTMipLevel,
            heightRange = heightRange,
            shaderOrigin = ShaderOrigin,
            contentType = VirtualTextureContent.AlbedoNormalRoughness,
            isStreamed = isStreamed,
            pageTableType = PageTableType,
        };
        m_ColorSpaceID = sys.CreateVirtualTexture(colorSettings, null, loadMaterial);
    }

    /// <summary>Repaints the pages of a chunk whose terrain has changed.</summary>
    protected void RepaintChunk(int chunkX, int chunkZ)
    {
        if (m_ColorSpaceID >= 0)
            System!.UnmapPages(
                m_ColorSpaceID,
                chunkX * m_ChunkSizeInTiles,
                chunkZ * m_ChunkSizeInTiles,
                m_ChunkSizeInTiles,
                m_ChunkSizeInTiles
            );
        if (m_HeightSpaceID >= 0)
            System!.UnmapPages(m_HeightSpaceID, chunkX, chunkZ, 1, 1);
    }

    /// <summary>The streamed height maps of a volume.</summary>
    /// <param name="TileSize">The number of samples in a row of a page, without the border.</param>
    protected sealed record HeightmapFiles(LoadHeightDelegate Load, int TileSize, int MaxLevel);
}
