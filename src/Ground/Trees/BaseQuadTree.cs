using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The quadtree of a complete map. Its leaves are chunks.</summary>
public sealed class BaseQuadTree : CommonQuadTree
{
    readonly Vector3 mapOrigin;
    readonly Vector2[]? chunkHeights;
    readonly HashSet<int> holes;
    readonly int originX;
    readonly int originZ;
    readonly int mapWidthInChunks;
    readonly int mapHeightInChunks;

    /// <param name="maxGridCount">The number of chunks per side, including those outside of the map.</param>
    /// <param name="gridSize">
    /// The side length of a level 0 page in world units. The leaves are addressed in these pages.
    /// </param>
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
        (this.mapOrigin, chunkHeights, holes) = (mapOrigin, heightInfo, chunkHoles);
        (this.mapWidthInChunks, mapHeightInChunks) = (mapWidthInChunks, mapHeightinChunks);
        originX = (int)(mapOrigin.x / chunkSize);
        originZ = (int)(mapOrigin.z / chunkSize);
        CalculateBounds(mapOrigin, mapSize);
    }

    protected override bool TryGetLeafHeights(int column, int row, out float minHeight, out float maxHeight)
    {
        minHeight = maxHeight = mapOrigin.y;
        if (column >= mapWidthInChunks || row >= mapHeightInChunks)
            return false;
        if (holes.Contains(TerrainChunkKey.Encode(originX + column, originZ + row)))
            return false;
        if (chunkHeights is null)
            return true;
        Vector2 range = chunkHeights[column + row * mapWidthInChunks];
        minHeight += range.x;
        maxHeight += range.y;
        return true;
    }
}
