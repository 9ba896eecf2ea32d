using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The quadtree of a chunk whose height map is loaded. It provides the height range and the items of each page.
/// <see cref="DetailQuadTreeCache"/> reuses the trees for other chunks.
/// </summary>
public sealed class DetailQuadTree : CommonQuadTree
{
    const float HeightMargin = 0.05f;

    readonly float heightScale;

    /// <summary>The number of samples per row, including the border on both sides.</summary>
    readonly int heightMapSize;
    readonly int heightMapBorderSize;
    readonly float chunkSize;
    readonly float samplesPerLeaf;
    ushort[]? samples;
    float baseHeight;

    /// <param name="maxGridCount">The number of tiles per side.</param>
    /// <param name="heightmapSize">The number of samples per row, without the border.</param>
    /// <param name="heightScale">The height of the maximum sample value.</param>
    public DetailQuadTree(
        RVTVolumeBase rvtVolume,
        int maxGridCount,
        float chunkSize,
        int heightmapSize,
        float heightScale,
        int heightInfoBorder
    )
        : base(rvtVolume.LODSettings, maxGridCount, rvtVolume.m_MaxVTMipLevel)
    {
        this.chunkSize = chunkSize;
        this.heightScale = heightScale;
        heightMapBorderSize = heightInfoBorder;
        heightMapSize = heightmapSize - 1 + 2 * heightInfoBorder;
        samplesPerLeaf = (heightmapSize - 1f) / maxGridCount;
        Margin = chunkSize / maxGridCount * (1 << rvtVolume.m_MaxVTMipLevel) * rvtVolume.m_BorderSize / rvtVolume.m_TileSize;
    }

    /// <summary>Gets the key of the chunk, or -1 if the tree has not been used yet.</summary>
    public int m_ChunkKey { get; private set; } = -1;

    /// <summary>Assigns the tree to a chunk.</summary>
    /// <param name="chunkPos">The minimum corner of the chunk in world space.</param>
    /// <param name="heightInfo">The samples row by row, including the border. If null, the chunk is flat.</param>
    public void UpdateQuadTree(int chunkKey, Vector3 chunkPos, Vector3 mapOrigin, ushort[]? heightInfo)
    {
        m_ChunkKey = chunkKey;
        samples = heightInfo;
        baseHeight = heightInfo is null ? chunkPos.y : mapOrigin.y;
        float tileSize = chunkSize / (1 << m_MaxDepth);
        m_OffsetX = (int)MathF.Round((chunkPos.x - mapOrigin.x) / tileSize);
        m_OffsetZ = (int)MathF.Round((chunkPos.z - mapOrigin.z) / tileSize);
        CalculateBounds(chunkPos, chunkSize);
        samples = null;
    }

    /// <summary>Returns the height range of a page. A page that is larger than the chunk has the range of the chunk.</summary>
    /// <param name="globalX">The x coordinate of a tile in the page, relative to the corner of the map.</param>
    public Vector2 GetHeightRange(int globalX, int globalZ, int mip)
    {
        mip = int.Min(mip, m_MaxDepth);
        uint x = (uint)(globalX - m_OffsetX >> mip);
        uint z = (uint)(globalZ - m_OffsetZ >> mip);
        int index = GetLevelStart(m_MaxDepth - mip) + (int)(Math.MortonCode2(x) | Math.MortonCode2(z) << 1);
        Bounds box = m_Nodes[index].aabb;
        return new(box.min.y, box.max.y);
    }

    protected override bool TryGetLeafHeights(int column, int row, out float minHeight, out float maxHeight)
    {
        minHeight = maxHeight = baseHeight;
        if (samples is null)
            return true;
        ushort minSample = ushort.MaxValue;
        ushort maxSample = 0;
        for (int z = (int)(row * samplesPerLeaf); z < (row + 1) * samplesPerLeaf; z++)
        {
            int start = (heightMapBorderSize + z) * heightMapSize + heightMapBorderSize;
            for (int x = (int)(column * samplesPerLeaf); x < (column + 1) * samplesPerLeaf; x++)
            {
                ushort sample = samples[start + x];
                minSample = ushort.Min(minSample, sample);
                maxSample = ushort.Max(maxSample, sample);
            }
        }
        minHeight += heightScale * minSample / ushort.MaxValue;
        maxHeight += heightScale * maxSample / ushort.MaxValue + HeightMargin;
        return true;
    }
}
