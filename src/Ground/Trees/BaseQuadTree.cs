using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The quadtree of a complete map. Its leaves are chunks.</summary>
public sealed class BaseQuadTree : CommonQuadTree
{
    readonly Vector3 mapOrigin;
    readonly Vector2[]? heights;
    readonly HashSet<int> holes;
    readonly int originX;
    readonly int originZ;
    readonly int m_MapWidthInChunks;
    readonly int m_MapHeightInChunks;

    /// <param name="maxGridCount">The number of chunks per side, including those outside of the map.</param>
    /// <param name="gridSize">The unit of the leaves' addresses.</param>
    /// <param name="heightInfo">The minimum and maximum height of each chunk above the map's origin, row by row.</param>
    /// <param name="mipBias">The level whose pages are as large as a chunk.</param>
    public BaseQuadTree(
        int[] LODSettings,
        int maxGridCount,
        float mapSize,
        float gridSize,
        Vector3 mapOrigin,
        Vector2[]? heightInfo,
        int mapWidthInChunks,
        int mapHeightinChunks,
        HashSet<int> chunkHoles,
        int mipBias,
        int maxMipLevel
    )
        : base(LODSettings, maxGridCount, maxMipLevel, mipBias, (int)(mapSize / maxGridCount / gridSize))
    {
        float chunkSize = mapSize / maxGridCount;
        (this.mapOrigin, heights, holes) = (mapOrigin, heightInfo, chunkHoles);
        (m_MapWidthInChunks, m_MapHeightInChunks) = (mapWidthInChunks, mapHeightinChunks);
        originX = (int)(mapOrigin.x / chunkSize);
        originZ = (int)(mapOrigin.z / chunkSize);
        Place(mapOrigin, mapSize);
    }

    protected override bool PlaceLeaf(int column, int row, out float lowest, out float highest)
    {
        lowest = highest = mapOrigin.y;
        if (column >= m_MapWidthInChunks || row >= m_MapHeightInChunks)
            return false;
        if (holes.Contains(TerrainChunkKey.Encode(originX + column, originZ + row)))
            return false;
        if (heights is null)
            return true;
        Vector2 range = heights[column + row * m_MapWidthInChunks];
        lowest += range.x;
        highest += range.y;
        return true;
    }
}
