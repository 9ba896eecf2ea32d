using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A wide map in square chunks, each with as many tiles along a side as some doublings of 1.</summary>
public abstract class ChunkedRVTVolume : RVTVolumeBase
{
    protected int m_MapChunkSize { get; private set; }
    protected int m_MapTileSize { get; private set; }

    /// <summary>The chunk at the corner of the map.</summary>
    protected int m_OriginChunkX { get; private set; }
    protected int m_OriginChunkZ { get; private set; }

    /// <summary>In chunks.</summary>
    protected Vector2Int MapSize { get; private set; }
    protected HashSet<int> m_ChunkHoles { get; } = [];

    /// <summary>False, and a line in the log, for a map whose chunks do not fit its tiles.</summary>
    protected bool TakeMap(
        Vector3 mapOrigin,
        float mapChunkSize,
        Vector2Int mapSizeInChunks,
        int mapTileSize,
        int physicalTileSize,
        int[]? chunkHoles
    )
    {
        if (physicalTileSize < 1)
            return Refuse($"a tile cannot have {physicalTileSize} texels on a side.");
        m_MapChunkSize = (int)mapChunkSize;
        int tiles = mapTileSize < 1 ? 0 : m_MapChunkSize / mapTileSize;
        if (tiles * mapTileSize != mapChunkSize || !int.IsPow2(tiles))
            return Refuse($"a chunk of {mapChunkSize} does not have 1, 2, 4 or more tiles of {mapTileSize} on a side.");
        if (mapOrigin.x % m_MapChunkSize != 0f || mapOrigin.z % m_MapChunkSize != 0f)
            return Refuse($"the map begins at {mapOrigin}, which is no corner of a chunk of {mapChunkSize}.");
        int side = int.Max(mapSizeInChunks.x, mapSizeInChunks.y);
        if (side > MostPages / tiles)
            return Refuse($"{side} chunks with {tiles} tiles each are more than {MostPages} tiles on a side.");
        (m_Position, MapSize, m_MapTileSize, m_TileSize) = (mapOrigin, mapSizeInChunks, mapTileSize, physicalTileSize);
        m_ChunkSizeInTiles = tiles;
        m_PageTableSize = Mathf.NextPowerOfTwo(tiles * side);
        m_MapSize = m_PageTableSize * mapTileSize;
        m_OriginChunkX = (int)mapOrigin.x / m_MapChunkSize;
        m_OriginChunkZ = (int)mapOrigin.z / m_MapChunkSize;
        m_ChunkHoles.UnionWith(chunkHoles ?? []);
        return true;
    }

    bool Refuse(string reason)
    {
        Debug.LogError($"{m_SceneName}: {reason}");
        return false;
    }
}
