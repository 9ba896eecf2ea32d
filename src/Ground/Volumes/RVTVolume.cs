using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

/// <summary>
/// The terrain of an open world, whose heights and materials are streamed from files around the camera. Data that is not loaded
/// yet is requested again in the next update.
/// </summary>
public sealed partial class RVTVolume : ChunkedRVTVolume
{
    /// <summary>The maximum level of height maps: one page covers up to 8 chunks per side.</summary>
    const int maxHeightMipLevel = 3;

    /// <summary>The maximum distance of each height map level, in chunks. The last level has no limit.</summary>
    static readonly int[] heightmapDistances = [1, 2, 8, 16];

    TerrainMatMgr? terrainMatMgr;
    HeightmapMgr? heightmapMgr;
    BaseQuadTree? baseQuadTree;
    BaseQuadTree? heightQuadTree;
    Vector2[] chunkHeights = [];
    int heightmapSize;

    /// <summary>The number of updates. Files that are requested in an update remain loaded until the next one.</summary>
    int pass;

    /// <summary>The directory of the exported files, with a trailing slash.</summary>
    public string m_ScenePath = "";

    /// <summary>Gets the function that reads the exported terrain files. Tests and benchmarks replace it.</summary>
    internal Func<string, byte[]> ReadFile { get; init; } = File.ReadAllBytes;

    /// <param name="mapOrigin">
    /// The minimum corner of the map. Its x and z coordinates must be multiples of the chunk size.
    /// </param>
    /// <param name="heightmapSize">The number of samples in a row of a chunk's height map, including both ends.</param>
    /// <param name="heightInfo">The minimum and maximum height of each chunk above the map's origin, row by row.</param>
    /// <param name="chunkHoles">The keys of the chunks without terrain, see <see cref="TerrainChunkKey"/>.</param>
    public void InitVolume(
        Vector3 mapOrigin,
        float mapChunkSize,
        int heightmapSize,
        float mapHeightScale,
        Vector2Int mapSizeInChunks,
        int mapTileSize,
        int physicalTileSize,
        Vector2[]? heightInfo,
        int[]? chunkHoles
    )
    {
        if (!TryInitMap(mapOrigin, mapChunkSize, mapSizeInChunks, mapTileSize, physicalTileSize, chunkHoles))
            return;
        if (heightmapSize < 2)
        {
            Debug.LogError($"{m_SceneName}: the height map size {heightmapSize} is too small.");
            return;
        }
        (m_MapHeightScale, this.heightmapSize) = (mapHeightScale, heightmapSize);
        m_MaxVTMipLevel = int.Log2(m_ChunkSizeInTiles);
        int chunkCount = mapSizeInChunks.x * mapSizeInChunks.y;
        chunkHeights =
            heightInfo?.Length == chunkCount ? heightInfo : [.. Enumerable.Repeat(new Vector2(0f, mapHeightScale), chunkCount)];

        terrainMatMgr = new($"{m_ScenePath}{VirtualTextureConfig.ExportMatPath}/", m_SceneName, m_ChunkSizeInTiles)
        {
            ReadFile = ReadFile,
        };
        int samplesPerRow = heightmapSize - 1 + 2 * VirtualTextureConfig.VirtualHeightmapBorderSize;
        string heightmapDirectory = $"{m_ScenePath}{VirtualTextureConfig.ExportHeightmapPath}/";
        heightmapMgr = new(heightmapDirectory, m_SceneName, samplesPerRow) { ReadFile = ReadFile };
        baseQuadTree = CreateMapTree(LODSettings, m_MapTileSize, m_MaxVTMipLevel, m_MaxVTMipLevel);
        int[] distances = Array.ConvertAll(heightmapDistances, chunkCount => chunkCount * m_MapChunkSize);
        heightQuadTree = CreateMapTree(distances, m_MapChunkSize, 0, maxHeightMipLevel);
        InitDetailQuadTree();
        m_Valid = true;
    }

    /// <summary>
    /// Creates the virtual texture spaces for colors and heights. Ignores <paramref name="rvtType"/>, because the heights
    /// determine the shape of the terrain.
    /// </summary>
    public override void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType) =>
        CreateSpaces(
            sys,
            RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight,
            m_MapTileSize,
            Vector2.one,
            LoadMatFileData,
            new(LoadHeightmap, heightmapSize - 1, maxHeightMipLevel)
        );

    /// <summary>Returns whether requested files were loaded or cameras have moved.</summary>
    public override bool ApplyChanges() =>
        heightmapMgr!.CheckForNewFiles() | terrainMatMgr!.CheckForNewFiles() | UpdateViewpoints();

    public override void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat)
    {
        pass++;
        ClearRequests();
        // The first pass only requests the height maps that determine the shape of the complete terrain.
        if (pass > 1)
        {
            UpdateDetailQuadTree(pos);
            RequestLayerMaterials();
        }
        GatherVirtualHeightmapRequests(pos);
        view = (pos, GetFrustumPlanes(worldMat, projMat));
        GatherVirtualTextureRequests(pos, view.Planes);
    }

    public override void Dispose()
    {
        terrainMatMgr?.Dispose();
        heightmapMgr?.Dispose();
    }

    BaseQuadTree CreateMapTree(int[] lodDistances, int gridSize, int mipBias, int maxMipLevel) =>
        new(
            lodDistances,
            m_PageTableSize / m_ChunkSizeInTiles,
            m_MapSize,
            gridSize,
            m_Position,
            chunkHeights,
            MapSizeInChunks.x,
            MapSizeInChunks.y,
            m_ChunkHoles,
            mipBias,
            maxMipLevel
        )
        {
            // The margin covers the border of a chunk's tile.
            Margin = (float)m_MapChunkSize * m_BorderSize / m_TileSize,
        };

    /// <summary>
    /// Requests the height maps in all directions around the cameras, because terrain behind a camera can cast visible shadows.
    /// </summary>
    void GatherVirtualHeightmapRequests(Vector3 camPos)
    {
        Span<Vector3> positions = stackalloc Vector3[viewpoints.Count + 1];
        positions[0] = camPos;
        for (int i = 0; i < viewpoints.Count; i++)
            positions[i + 1] = viewpoints[i].Position;
        heightQuadTree!.UpdateVisibility(positions, default, ignoreCamHeight: true);
        RequestHeights(heightQuadTree.GatherRequestInfo());
    }

    /// <summary>
    /// Requests pages of each level around the camera, starting with the finest level, and then complete chunks.
    /// </summary>
    void GatherVirtualTextureRequests(Vector3 camPos, in FrustumPlanes frustum)
    {
        Vector3 position = (camPos - m_Position) / m_MapTileSize;
        Vector2Int center = new((int)MathF.Round(position.x), (int)MathF.Round(position.z));
        System!.GetSpace(m_ColorSpaceID).SetCameraPosition(center);
        for (int level = 0; level < m_MaxVTMipLevel; level++)
            if (!RequestPagesAround(center, camPos.y, frustum, level))
                return;
        baseQuadTree!.UpdateVisibility(camPos, frustum, ignoreCamHeight: false);
        ReadOnlySpan<RVTRequest> chunks = baseQuadTree.GatherRequestInfo();
        foreach (RVTRequest chunk in chunks)
        {
            chunk.mipLevel = (byte)m_MaxVTMipLevel;
            // The materials of distant chunks must not replace those that the terrain near the camera still needs.
            chunk.isDistant = true;
        }
        RequestColors(chunks, null);
    }

    /// <summary>Requests the visible pages of a level. Returns false if no more requests are available.</summary>
    bool RequestPagesAround(Vector2Int center, float height, in FrustumPlanes frustum, int level)
    {
        const int Window = ClipMap.WindowSize;
        float pageSize = m_MapTileSize << level;
        for (int i = 0; i < Window * Window; i++)
        {
            int x = ClipMap.GetFirstPage(center.x, level) + i % Window << level;
            int z = ClipMap.GetFirstPage(center.y, level) + i / Window << level;
            if (!HasTerrain(m_OriginChunkX + (x >> m_MaxVTMipLevel), m_OriginChunkZ + (z >> m_MaxVTMipLevel), out _))
                continue;
            Vector2 range = GetHeightRange(x, z, level);
            // From this height, the difference to the next level is not visible.
            if (height - range.y > pageSize * Window / 2f)
                continue;
            Vector3 corner = new(m_Position.x + x * m_MapTileSize, range.x, m_Position.z + z * m_MapTileSize);
            Bounds box = default;
            box.SetMinMax(corner, new(corner.x + pageSize, range.y, corner.z + pageSize));
            if (FrustumPlanes.Intersects(frustum, box) && !RequestColors(x, z, level))
                return false;
        }
        return true;
    }

    HeightData? LoadHeightmap(int x, int z, int mipLevel) => heightmapMgr!.GetHeightmap(x, z, pass, mipLevel);

    MatFileData? LoadMatFileData(int x, int z, int mipLevel, out ItemRenderInfo[]? decalRenderInfo)
    {
        MatFileData? material = terrainMatMgr!.GetTerrainMat(x, z, pass);
        decalRenderInfo = material is null ? null : FindItems(x, z, mipLevel);
        return material;
    }
}
