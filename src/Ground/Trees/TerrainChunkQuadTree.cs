using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The tree of one chunk of a map, or of a whole map that is one chunk. Its leaves are tiles: the finest pages. It can be used again
/// for another chunk of the same map.
/// </summary>
public sealed class TerrainChunkQuadTree : CommonQuadTree
{
    /// <summary>Heights are those at some points of a tile; between them the ground may be a little higher.</summary>
    const float Above = 0.05f;

    readonly float m_ChunkSize;
    readonly float m_GridSize;
    readonly int m_MapWidthInTiles;
    Vector2[]? heights;
    Vector2 heightRange;

    /// <param name="maxGridCount">How many tiles there are on each side.</param>
    /// <param name="mapWidthInTiles">How many tiles a row of the map's table of heights has.</param>
    public TerrainChunkQuadTree(RVTVolumeBase rvtVolume, int maxGridCount, float chunkSize, int mapWidthInTiles)
        : base(rvtVolume.LODSettings, maxGridCount, rvtVolume.m_MaxVTMipLevel)
    {
        m_ChunkSize = chunkSize;
        m_GridSize = chunkSize / maxGridCount;
        m_MapWidthInTiles = mapWidthInTiles;
        Margin = m_GridSize * (1 << rvtVolume.m_MaxVTMipLevel) * rvtVolume.m_BorderSize / rvtVolume.m_TileSize;
    }

    /// <summary>Places the tree over a chunk.</summary>
    /// <param name="heightInfo">The lowest and the highest ground of each tile of the map; a tile without ground has them in reverse.</param>
    /// <param name="heightRange">The lowest and the highest ground of the chunk, for the tiles of which <paramref name="heightInfo"/> does not tell.</param>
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
