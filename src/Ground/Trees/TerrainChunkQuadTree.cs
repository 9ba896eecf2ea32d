using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The quadtree of a chunk, or of a map that consists of a single chunk. Its leaves are tiles, which correspond to the finest
/// pages. It can be reused for another chunk of the same map.
/// </summary>
public sealed class TerrainChunkQuadTree : CommonQuadTree
{
    /// <summary>A safety margin: heights are only sampled, so the terrain can be slightly higher between the samples.</summary>
    const float Above = 0.05f;

    readonly float m_ChunkSize;
    readonly float m_GridSize;
    readonly int m_MapWidthInTiles;
    Vector2[]? heights;
    Vector2 heightRange;

    /// <param name="maxGridCount">The number of tiles per side.</param>
    /// <param name="mapWidthInTiles">The number of tiles in a row of the map's height table.</param>
    public TerrainChunkQuadTree(RVTVolumeBase rvtVolume, int maxGridCount, float chunkSize, int mapWidthInTiles)
        : base(rvtVolume.LODSettings, maxGridCount, rvtVolume.m_MaxVTMipLevel)
    {
        m_ChunkSize = chunkSize;
        m_GridSize = chunkSize / maxGridCount;
        m_MapWidthInTiles = mapWidthInTiles;
        Margin = m_GridSize * (1 << rvtVolume.m_MaxVTMipLevel) * rvtVolume.m_BorderSize / rvtVolume.m_TileSize;
    }

    /// <summary>Assigns the tree to a chunk.</summary>
    /// <param name="heightInfo">
    /// The minimum and maximum height of each tile of the map. For tiles without terrain, the minimum is greater than the
    /// maximum.
    /// </param>
    /// <param name="heightRange">
    /// The height range of the chunk, for tiles that are missing in <paramref name="heightInfo"/>.
    /// </param>
    public void UpdateQuadTree(Vector3 chunkPos, Vector3 mapOrigin, Vector2[]? heightInfo, Vector2 heightRange)
    {
        (heights, this.heightRange) = (heightInfo, heightRange);
        m_OffsetX = (int)MathF.Round((chunkPos.x - mapOrigin.x) / m_GridSize);
        m_OffsetZ = (int)MathF.Round((chunkPos.z - mapOrigin.z) / m_GridSize);
        Place(chunkPos, m_ChunkSize);
    }

    protected override bool PlaceLeaf(int column, int row, out float lowest, out float highest)
    {
        int x = m_OffsetX + column;
        int tile = x + (m_OffsetZ + row) * m_MapWidthInTiles;
        bool isKnown = heights is not null && (uint)x < m_MapWidthInTiles && (uint)tile < heights.Length;
        (lowest, highest) = isKnown ? (heights![tile].x, heights[tile].y) : (heightRange.x, heightRange.y);
        bool hasGround = lowest <= highest;
        highest += Above;
        return hasGround;
    }
}
