using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The base class for large maps that consist of square chunks. The number of tiles along a chunk is a power of two.
/// </summary>
public abstract class ChunkedRVTVolume : RVTVolumeBase
{
    protected int m_MapChunkSize { get; private set; }
    protected int m_MapTileSize { get; private set; }

    /// <summary>Gets the x coordinate of the chunk at the corner of the map.</summary>
    protected int m_OriginChunkX { get; private set; }

    /// <summary>Gets the z coordinate of the chunk at the corner of the map.</summary>
    protected int m_OriginChunkZ { get; private set; }

    protected Vector2Int MapSizeInChunks { get; private set; }
    protected HashSet<int> m_ChunkHoles { get; } = [];

    /// <summary>Initializes the map. Returns false and logs an error if the sizes do not match.</summary>
    protected bool TryInitMap(
        Vector3 mapOrigin,
        float mapChunkSize,
        Vector2Int mapSizeInChunks,
        int mapTileSize,
        int physicalTileSize,
        int[]? chunkHoles
    )
    {
        if (physicalTileSize < 1)
            return RejectMap($"{physicalTileSize} texels is not a valid tile size.");
        m_MapChunkSize = (int)mapChunkSize;
        int tilesPerChunk = mapTileSize < 1 ? 0 : m_MapChunkSize / mapTileSize;
        if (tilesPerChunk * mapTileSize != mapChunkSize || !int.IsPow2(tilesPerChunk))
            return RejectMap(
                $"the number of tiles per side of a chunk must be a power of two. Chunk size: {mapChunkSize}, tile size: {mapTileSize}."
            );
        if (mapOrigin.x % m_MapChunkSize != 0f || mapOrigin.z % m_MapChunkSize != 0f)
            return RejectMap($"the origin of the map, {mapOrigin}, is not a multiple of the chunk size {mapChunkSize}.");
        int chunksPerSide = int.Max(mapSizeInChunks.x, mapSizeInChunks.y);
        if (chunksPerSide > MaxPagesPerSide / tilesPerChunk)
            return RejectMap(
                $"the map has {chunksPerSide} chunks with {tilesPerChunk} tiles each per side, but at most {MaxPagesPerSide} tiles are supported."
            );
        (m_Position, MapSizeInChunks, m_MapTileSize, m_TileSize) = (mapOrigin, mapSizeInChunks, mapTileSize, physicalTileSize);
        m_ChunkSizeInTiles = tilesPerChunk;
        m_PageTableSize = Mathf.NextPowerOfTwo(tilesPerChunk * chunksPerSide);
        m_MapSize = m_PageTableSize * mapTileSize;
        m_OriginChunkX = (int)mapOrigin.x / m_MapChunkSize;
        m_OriginChunkZ = (int)mapOrigin.z / m_MapChunkSize;
        m_ChunkHoles.UnionWith(chunkHoles ?? []);
        return true;
    }

    bool RejectMap(string reason)
    {
        Debug.LogError($"{m_SceneName}: {reason}");
        return false;
    }
}
