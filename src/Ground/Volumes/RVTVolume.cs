using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

/// <summary>
/// A wide map whose heights and materials lie in files, some for each chunk. They come in around the camera; what is not here yet is
/// asked for again.
/// </summary>
public sealed partial class RVTVolume : ChunkedRVTVolume
{
    /// <summary>A page of heights covers up to 8 chunks along a side.</summary>
    const int s_MaxHeightMipLevel = 3;

    /// <summary>Where each level of heights ends, in chunks.</summary>
    static readonly int[] heightReach = [1, 2, 8, 16];

    TerrainMatMgr? m_TerrainMatMgr;
    HeightmapMgr? m_HeightmapMgr;
    BaseQuadTree? m_BaseQuadTree;
    BaseQuadTree? m_HeightQuadTree;
    Vector2[] heights = [];
    int m_HeightmapSize;

    /// <summary>Counts the updates: what files hold stays from one to the next.</summary>
    int pass;

    /// <summary>The folder of the exported files, with a slash at its end.</summary>
    public string m_ScenePath = "";

    /// <summary>Reads a whole file.</summary>
    internal Func<string, byte[]> OpenFile { get; init; } = File.ReadAllBytes;

    /// <param name="mapOrigin">The corner of a chunk: chunks are counted from the middle of the world.</param>
    /// <param name="heightmapSize">How many heights a row of a chunk has, those at both ends counted.</param>
    /// <param name="heightInfo">The lowest and the highest ground of each chunk above the map's origin, row by row.</param>
    /// <param name="chunkHoles">The keys of chunks that have no ground.</param>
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
            Debug.LogError($"{m_SceneName}: a chunk cannot have {heightmapSize} heights in a row.");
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

    /// <summary>Its shape is drawn from its heights, so that there is always a space for them.</summary>
    public override void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType) =>
        MakeSpaces(
            sys,
            RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight,
            m_MapTileSize,
            Vector2.one,
            LoadMatFileData,
            new(LoadHeightmap, m_HeightmapSize - 1, s_MaxHeightMipLevel)
        );

    /// <summary>Files that were asked for have come, or other cameras see the ground.</summary>
    public override bool TakeChanges() => m_HeightmapMgr!.TakeNews() | m_TerrainMatMgr!.TakeNews() | TakeEyes();

    public override void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat)
    {
        pass++;
        ForgetRequests();
        // The first files to be read are those that give the whole land its shape.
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
            // As far as the border of a chunk's tile reaches.
            Margin = (float)m_MapChunkSize * m_BorderSize / m_TileSize,
        };

    /// <summary>All around the cameras, whether they look there or not: what lies behind them throws its shadow too.</summary>
    void GatherVirtualHeightmapRequests(Vector3 camPos)
    {
        Span<Vector3> places = stackalloc Vector3[eyes.Count + 1];
        places[0] = camPos;
        for (int i = 0; i < eyes.Count; i++)
            places[i + 1] = eyes[i].Place;
        m_HeightQuadTree!.UpdateVisibility(places, default, ignoreCamHeight: true);
        AskForHeights(m_HeightQuadTree.GatherRequestInfo());
    }

    /// <summary>Some pages of each level around the camera, the finest first, and then the chunks in view as a whole.</summary>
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
            // Their materials would push out those that the ground around the camera still needs.
            chunk.isDistant = true;
        }
        AskForColor(chunks, null);
    }

    /// <summary>False when there are no more requests to be had.</summary>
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
            // From so high above one would not see the difference.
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
