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
    const int s_MaxHeightMipLevel = 3;

    /// <summary>The distance in chunks up to which each level of height maps is used.</summary>
    static readonly int[] heightReach = [1, 2, 8, 16];

    TerrainMatMgr? m_TerrainMatMgr;
    HeightmapMgr? m_HeightmapMgr;
    BaseQuadTree? m_BaseQuadTree;
    BaseQuadTree? m_HeightQuadTree;
    Vector2[] heights = [];
    int m_HeightmapSize;

    /// <summary>The number of updates. Files that are requested in an update remain loaded until the next one.</summary>
    int pass;

    /// <summary>The directory of the exported files, with a trailing slash.</summary>
    public string m_ScenePath = "";

    /// <summary>Gets the function that reads a file.</summary>
    internal Func<string, byte[]> OpenFile { get; init; } = File.ReadAllBytes;

    /// <param name="mapOrigin">
    /// The corner of the map. It must be a corner of a chunk, whose coordinates are relative to the world origin.
    /// </param>
    /// <param name="heightmapSize">The number of samples in a row of a chunk's height map, including both ends.</param>
    /// <param name="heightInfo">The minimum and maximum height of each chunk above the map's origin, row by row.</param>
    /// <param name="chunkHoles">The keys of chunks without terrain.</param>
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
        if (!TakeMap(mapOrigin, mapChunkSize, mapSizeInChunks, mapTileSize, physicalTileSize, chunkHoles))
            return;
        if (heightmapSize < 2)
        {
            Debug.LogError($"{m_SceneName}: the height map size {heightmapSize} is too small.");
            return;
        }
        (m_MapHeightScale, m_HeightmapSize) = (mapHeightScale, heightmapSize);
        m_MaxVTMipLevel = int.Log2(m_ChunkSizeInTiles);
        int chunks = mapSizeInChunks.x * mapSizeInChunks.y;
        heights = heightInfo?.Length == chunks ? heightInfo : [.. Enumerable.Repeat(new Vector2(0f, mapHeightScale), chunks)];

        m_TerrainMatMgr = new($"{m_ScenePath}{VirtualTextureConfig.ExportMatPath}/", m_SceneName, m_ChunkSizeInTiles)
        {
            Open = OpenFile,
        };
        int row = heightmapSize - 1 + 2 * VirtualTextureConfig.VirtualHeightmapBorderSize;
        string heightFolder = $"{m_ScenePath}{VirtualTextureConfig.ExportHeightmapPath}/";
        m_HeightmapMgr = new(heightFolder, m_SceneName, row) { Open = OpenFile };
        m_BaseQuadTree = NewMapTree(LODSettings, m_MapTileSize, m_MaxVTMipLevel, m_MaxVTMipLevel);
        int[] reach = Array.ConvertAll(heightReach, chunks => chunks * m_MapChunkSize);
        m_HeightQuadTree = NewMapTree(reach, m_MapChunkSize, 0, s_MaxHeightMipLevel);
        InitDetailQuadTree();
        m_Valid = true;
    }

    /// <summary>Creates the spaces. Heights are always needed, because they determine the shape of the terrain.</summary>
    public override void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType) =>
        MakeSpaces(
            sys,
            RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight,
            m_MapTileSize,
            Vector2.one,
            LoadMatFileData,
            new(LoadHeightmap, m_HeightmapSize - 1, s_MaxHeightMipLevel)
        );

    /// <summary>Returns whether requested files were loaded or cameras have moved.</summary>
    public override bool TakeChanges() => m_HeightmapMgr!.TakeNews() | m_TerrainMatMgr!.TakeNews() | TakeEyes();

    public override void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat)
    {
        pass++;
        ForgetRequests();
        // The first pass only requests the height maps that determine the shape of the complete terrain.
        if (pass > 1)
        {
            UpdateDetailQuadTree(pos);
            KeepLayers();
        }
        GatherVirtualHeightmapRequests(pos);
        view = (pos, PlanesOf(worldMat, projMat));
        GatherVirtualTextureRequests(pos, view.Planes);
    }

    public override void Dispose()
    {
        m_TerrainMatMgr?.Dispose();
        m_HeightmapMgr?.Dispose();
    }

    BaseQuadTree NewMapTree(int[] reach, int unit, int mipBias, int maxMipLevel) =>
        new(
            reach,
            m_PageTableSize / m_ChunkSizeInTiles,
            m_MapSize,
            unit,
            m_Position,
            heights,
            MapSize.x,
            MapSize.y,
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
        Span<Vector3> places = stackalloc Vector3[eyes.Count + 1];
        places[0] = camPos;
        for (int i = 0; i < eyes.Count; i++)
            places[i + 1] = eyes[i].Place;
        m_HeightQuadTree!.UpdateVisibility(places, default, ignoreCamHeight: true);
        AskForHeights(m_HeightQuadTree.GatherRequestInfo());
    }

    /// <summary>
    /// Requests pages of each level around the camera, starting with the finest level, and then complete chunks.
    /// </summary>
    void GatherVirtualTextureRequests(Vector3 camPos, in FrustumPlanes frustrum)
    {
        Vector3 place = (camPos - m_Position) / m_MapTileSize;
        Vector2Int center = new((int)MathF.Round(place.x), (int)MathF.Round(place.z));
        System!.GetSpace(m_ColorSpaceID).LookFrom(center);
        for (int level = 0; level < m_MaxVTMipLevel; level++)
            if (!AskAround(center, camPos.y, frustrum, level))
                return;
        m_BaseQuadTree!.UpdateVisibility(camPos, frustrum, ignoreCamHeight: false);
        ReadOnlySpan<RVTRequest> chunks = m_BaseQuadTree.GatherRequestInfo();
        foreach (RVTRequest chunk in chunks)
        {
            chunk.mipLevel = (byte)m_MaxVTMipLevel;
            // Their materials must not replace those that the terrain near the camera still needs.
            chunk.isDistant = true;
        }
        AskForColor(chunks, null);
    }

    /// <summary>Requests the visible pages of a level. Returns false if no more requests are available.</summary>
    bool AskAround(Vector2Int center, float height, in FrustumPlanes frustrum, int level)
    {
        const int Window = ClipMap.Side;
        float side = m_MapTileSize << level;
        for (int i = 0; i < Window * Window; i++)
        {
            int x = ClipMap.FirstPage(center.x, level) + i % Window << level;
            int z = ClipMap.FirstPage(center.y, level) + i / Window << level;
            if (!HasGround(m_OriginChunkX + (x >> m_MaxVTMipLevel), m_OriginChunkZ + (z >> m_MaxVTMipLevel), out _))
                continue;
            Vector2 range = GetHeightRange(x, z, level);
            // From this height, the difference to the next level is not visible.
            if (height - range.y > side * Window / 2f)
                continue;
            Vector3 corner = new(m_Position.x + x * m_MapTileSize, range.x, m_Position.z + z * m_MapTileSize);
            Bounds box = default;
            box.SetMinMax(corner, new(corner.x + side, range.y, corner.z + side));
            if (FrustumPlanes.Touches(frustrum, box) && !AskForColor(x, z, level))
                return false;
        }
        return true;
    }

    HeightData? LoadHeightmap(int x, int z, int mipLevel) => m_HeightmapMgr!.GetHeightmap(x, z, pass, mipLevel);

    MatFileData? LoadMatFileData(int x, int z, int mipLevel, out ItemRenderInfo[]? decalRenderInfo)
    {
        MatFileData? material = m_TerrainMatMgr!.GetTerrainMat(x, z, pass);
        decalRenderInfo = material is null ? null : FindItems(x, z, mipLevel);
        return material;
    }
}
