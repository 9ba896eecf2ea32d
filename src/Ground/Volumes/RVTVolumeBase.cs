using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

/// <summary>What a volume makes of the ground besides its colours.</summary>
public enum RuntimeVirtualTextureType
{
    AlbedoNormalRoughnessSpecular = 0,

    /// <summary>A space for heights too.</summary>
    AlbedoNormalRoughnessSpecular_WoldHeight = 1,
}

/// <summary>
/// Knows the ground of a scene: how large it is, what it is painted with, and which of its pages a camera sees. It is set up on the
/// main thread; from then on the worker has it. What the main thread changes later counts from <see cref="TakeChanges"/> on.
/// </summary>
public abstract class RVTVolumeBase
{
    /// <summary>The coarsest pages that are asked for are this many levels above the finest.</summary>
    protected const int CoarsestLevel = 5;

    /// <summary>Along a side of the map: a request has 12 bits for each coordinate of its page.</summary>
    protected const int MostPages = 4096;

    /// <summary>Along a side of their texture.</summary>
    const int MostHeightTiles = 16;

    /// <summary>So many texels along a side every device has. Of larger tiles there are fewer.</summary>
    const int LargestTexture = 8192;

    /// <summary>The heights of a chunk, in texels.</summary>
    const int HeightTileSize = 256;

    public string m_SceneName = "";

    /// <summary>The spaces in the system; -1 until there is one.</summary>
    public int m_ColorSpaceID = -1;
    public int m_HeightSpaceID = -1;

    /// <summary>What the last update asks for, up to the first empty entry.</summary>
    public readonly RVTRequest?[] m_ColorRequests = new RVTRequest?[4096];
    public readonly RVTRequest?[] m_HeightRequests = new RVTRequest?[1024];

    /// <summary>In which form the graphics device has the table of the pages with colours.</summary>
    public PageTableType PageTableType { get; init; }

    /// <summary>How far from the camera each level of detail reaches.</summary>
    public int[] LODSettings = [100, 200, 400, 1200];

    protected VirtualTextureSystem? System { get; private set; }
    int colorRequests;
    int heightRequests;

    /// <summary>In texels, as <see cref="m_BorderSize"/>.</summary>
    public int m_TileSize { get; protected set; } = 128;
    public int m_BorderSize { get; protected set; } = 4;

    /// <summary>The level of the coarsest pages that are asked for.</summary>
    public int m_MaxVTMipLevel { get; protected set; }

    /// <summary>It has been set up.</summary>
    public bool m_Valid { get; protected set; }

    /// <summary>The corner of the map in the world.</summary>
    protected Vector3 m_Position { get; set; }

    /// <summary>How much of the world the pages cover along a side, what lies beyond the map included.</summary>
    protected int m_MapSize { get; set; }
    protected float m_MapHeightScale { get; set; }

    /// <summary>Where in the world (x and z) the places begin that the ground's shader knows.</summary>
    protected Vector2 ShadedFrom { get; set; }

    /// <summary>How many level 0 pages there are along a side of the whole, and of a chunk.</summary>
    protected int m_PageTableSize { get; set; }
    protected int m_ChunkSizeInTiles { get; set; }

    /// <summary>Makes the spaces.</summary>
    public abstract void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType);

    /// <summary>Main thread: ground has come of which the worker does not know yet.</summary>
    public virtual bool HasNews => false;

    /// <summary>Main thread, while the worker has nothing in hand: the next update goes by what has been changed until now.</summary>
    /// <returns>Whether anything has.</returns>
    public virtual bool TakeChanges() => false;

    /// <summary>Worker: finds out what a camera sees.</summary>
    /// <param name="pos">Where fine detail is needed: at the camera or at the player.</param>
    public abstract void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat);

    /// <summary>Ends what still goes on for it. The worker has ended before.</summary>
    public virtual void Dispose() { }

    /// <summary>Shows or hides a coloured box for each tile. The worker must have nothing in hand.</summary>
    public virtual void ShowLODInfo(string scenename, bool show) { }

    /// <summary>Colours the boxes by the level of detail that the last update chose.</summary>
    public virtual void UpdateLODInfo() { }

    protected static FrustumPlanes PlanesOf(in Matrix4x4 worldMat, in Matrix4x4 projMat) =>
        Math.CalcuateFrustum(projMat * worldMat.inverse);

    /// <summary>Begins with no requests.</summary>
    protected void ForgetRequests()
    {
        m_ColorRequests.AsSpan(0, colorRequests).Clear();
        m_HeightRequests.AsSpan(0, heightRequests).Clear();
        colorRequests = heightRequests = 0;
    }

    /// <summary>What does not fit is left to a later update: the camera has moved on by then, or others are done.</summary>
    /// <param name="ground">What is painted there, where no file tells it.</param>
    protected void AskForColor(ReadOnlySpan<RVTRequest> pages, TerrainInfo? ground)
    {
        foreach (RVTRequest page in pages[..int.Min(pages.Length, m_ColorRequests.Length - colorRequests)])
        {
            page.mat = ground?.material;
            page.normalMap = ground?.normalMap;
            m_ColorRequests[colorRequests++] = page;
        }
    }

    /// <summary>Asks for a single page. False when that has to wait for a later update.</summary>
    protected bool AskForColor(int x, int z, int level)
    {
        if (colorRequests == m_ColorRequests.Length || System!.FrameRequests.Allocate() is not { } page)
            return false;
        (page.vAddress, page.mipLevel) = (RVTRequest.Address(x, z), (byte)level);
        m_ColorRequests[colorRequests++] = page;
        return true;
    }

    /// <summary>Asks for heights that lie in files.</summary>
    protected void AskForHeights(ReadOnlySpan<RVTRequest> pages)
    {
        foreach (RVTRequest page in pages[..int.Min(pages.Length, m_HeightRequests.Length - heightRequests)])
            m_HeightRequests[heightRequests++] = page;
    }

    /// <summary>Asks for the heights of a chunk, counted from the corner of the map.</summary>
    protected void AskForHeights(int chunkX, int chunkZ, TerrainInfo ground)
    {
        if (m_HeightSpaceID < 0 || heightRequests == m_HeightRequests.Length || System!.FrameRequests.Allocate() is not { } page)
            return;
        page.vAddress = RVTRequest.Address(chunkX, chunkZ);
        page.mipLevel = 0;
        (page.mat, page.mesh, page.worldMat) = (ground.material, ground.mesh, ground.worldMat);
        m_HeightRequests[heightRequests++] = page;
    }

    /// <summary>Makes the spaces for ground whose chunks have one page of heights each; where those lie in files, there are coarser ones too.</summary>
    /// <param name="tileSize">How much of the world a tile covers along a side.</param>
    /// <param name="uvScale">What the texture coordinates of a chunk reach up to at the end of its pages.</param>
    protected void MakeSpaces(
        VirtualTextureSystem sys,
        RuntimeVirtualTextureType rvtType,
        int tileSize,
        Vector2 uvScale,
        LoadMaterialDelegate loadMaterial,
        HeightFiles? heightFiles = null
    )
    {
        bool isFromFiles = heightFiles is not null;
        System = sys;
        sys.PackedVTOriginUniform = new(m_Position.x - ShadedFrom.x, m_Position.z - ShadedFrom.y, 1f / m_MapSize, 1f / m_MapSize);
        Vector2 heightRange = new(m_MapHeightScale, m_Position.y);
        if (rvtType == RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight)
        {
            RVTPararms heights = new()
            {
                terrainTileSize = tileSize * m_ChunkSizeInTiles,
                tileSize = heightFiles?.TileSize ?? HeightTileSize,
                borderSize = VirtualTextureConfig.VirtualHeightmapBorderSize,
                pageTableSize = m_PageTableSize / m_ChunkSizeInTiles,
                tilesPerSide = int.Min(m_PageTableSize / m_ChunkSizeInTiles, MostHeightTiles),
                maxMipLevel = heightFiles?.MaxLevel ?? 0,
                heightRange = heightRange,
                shadedFrom = ShadedFrom,
                contentType = VirtualTextureContent.WorldHeight,
                isFromFiles = isFromFiles,
            };
            m_HeightSpaceID = sys.CreateVirtualTexture(heights, heightFiles?.Load, null);
        }
        RVTPararms colors = new()
        {
            terrainTileSize = tileSize,
            chunkSizeInTiles = m_ChunkSizeInTiles,
            uvScale = uvScale,
            tileSize = m_TileSize,
            borderSize = m_BorderSize,
            tilesPerSide = int.Clamp(LargestTexture / (m_TileSize + 2 * m_BorderSize), 1, RVTPararms.TilesPerSide),
            pageTableSize = m_PageTableSize,
            maxMipLevel = m_MaxVTMipLevel,
            heightRange = heightRange,
            shadedFrom = ShadedFrom,
            contentType = VirtualTextureContent.AlbedoNormalRoughness,
            isFromFiles = isFromFiles,
            pageTableType = PageTableType,
        };
        m_ColorSpaceID = sys.CreateVirtualTexture(colors, null, loadMaterial);
    }

    /// <summary>Has the pages of a chunk painted anew, because other ground is there than before.</summary>
    protected void PaintAnew(int chunkX, int chunkZ)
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

    /// <summary>Heights that lie in files.</summary>
    /// <param name="TileSize">How many of them a page has in a row, without the border.</param>
    protected sealed record HeightFiles(LoadHeightDelegate Load, int TileSize, int MaxLevel);
}
