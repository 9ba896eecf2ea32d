using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The quadtree of a chunk, or of a map that consists of a single chunk. Its leaves are tiles, which correspond to the finest
/// pages. It can be reused for another chunk of the same map.
/// </summary>
public sealed class TerrainChunkQuadTree : CommonQuadTree
{
    /// <summary>A safety margin: heights are only sampled, so the terrain can be slightly higher between the samples.</summary>
    const float HeightMargin = 0.05f;

    readonly float chunkSize;
    readonly float gridSize;
    readonly int mapWidthInTiles;
    Vector2[]? tileHeights;
    Vector2 heightRange;

    /// <param name="maxGridCount">The number of tiles per side.</param>
    /// <param name="mapWidthInTiles">The number of tiles in a row of the map's height table.</param>
    public TerrainChunkQuadTree(RVTVolumeBase rvtVolume, int maxGridCount, float chunkSize, int mapWidthInTiles)
        : base(rvtVolume.LODSettings, maxGridCount, rvtVolume.m_MaxVTMipLevel)
    {
        this.chunkSize = chunkSize;
        gridSize = chunkSize / maxGridCount;
        this.mapWidthInTiles = mapWidthInTiles;
        Margin = gridSize * (1 << rvtVolume.m_MaxVTMipLevel) * rvtVolume.m_BorderSize / rvtVolume.m_TileSize;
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
        (tileHeights, this.heightRange) = (heightInfo, heightRange);
        m_OffsetX = (int)MathF.Round((chunkPos.x - mapOrigin.x) / gridSize);
        m_OffsetZ = (int)MathF.Round((chunkPos.z - mapOrigin.z) / gridSize);
        CalculateBounds(chunkPos, chunkSize);
    }

    protected override bool TryGetLeafHeights(int column, int row, out float minHeight, out float maxHeight)
    {
        int x = m_OffsetX + column;
        int tile = x + (m_OffsetZ + row) * mapWidthInTiles;
        bool hasTileHeights = tileHeights is not null && (uint)x < mapWidthInTiles && (uint)tile < tileHeights.Length;
        (minHeight, maxHeight) = hasTileHeights ? (tileHeights![tile].x, tileHeights[tile].y) : (heightRange.x, heightRange.y);
        bool hasTerrain = minHeight <= maxHeight;
        maxHeight += HeightMargin;
        return hasTerrain;
    }
}
