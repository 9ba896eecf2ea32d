namespace NimbraRenderer.RVT;

/// <summary>
/// A cache with a fixed number of quadtrees for the chunks around the camera. The least recently used tree is reassigned, so
/// the caller must call <see cref="UpdateFrameCount"/> for each tree in use in every update.
/// </summary>
public sealed class DetailQuadTreeCache
{
    readonly BinaryHeap<uint> usageHeap;
    readonly DetailQuadTree[] quadTrees;
    readonly Dictionary<int, int> treeIndices;

    public DetailQuadTreeCache(
        int cacheSize,
        RVTVolumeBase rvtVolume,
        int maxGridCount,
        float chunkSize,
        int heightmapSize,
        float heightScale,
        int heightBorder
    )
    {
        usageHeap = new(cacheSize);
        quadTrees = new DetailQuadTree[cacheSize];
        treeIndices = new(cacheSize);
        for (int i = 0; i < cacheSize; i++)
        {
            quadTrees[i] = new(rvtVolume, maxGridCount, chunkSize, heightmapSize, heightScale, heightBorder);
            usageHeap.Add(0, i);
        }
    }

    /// <summary>
    /// Returns the tree of a chunk. If its <see cref="DetailQuadTree.m_ChunkKey"/> differs from the key, the caller must assign
    /// the tree to the chunk.
    /// </summary>
    public DetailQuadTree GetQuadTree(int key, int frameCount)
    {
        if (!treeIndices.TryGetValue(key, out int index))
        {
            index = usageHeap.Top();
            treeIndices.Remove(quadTrees[index].m_ChunkKey);
            treeIndices[key] = index;
        }
        usageHeap.Update((uint)frameCount, index);
        return quadTrees[index];
    }

    public void UpdateFrameCount(int key, int frameCount) => usageHeap.Update((uint)frameCount, treeIndices[key]);
}
