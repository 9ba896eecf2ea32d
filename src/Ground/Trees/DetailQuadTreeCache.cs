namespace NimbraRenderer.RVT;

/// <summary>
/// A cache with a fixed number of quadtrees for the chunks around the camera. The least recently used tree is reassigned, so each
/// tree in use must be reported in every update.
/// </summary>
public sealed class DetailQuadTreeCache
{
    readonly BinaryHeap<uint> m_FreeHeap;
    readonly DetailQuadTree[] m_QuadTrees;
    readonly Dictionary<int, int> m_QuadTreeHash;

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
        m_FreeHeap = new(cacheSize);
        m_QuadTrees = new DetailQuadTree[cacheSize];
        m_QuadTreeHash = new(cacheSize);
        for (int i = 0; i < cacheSize; i++)
        {
            m_QuadTrees[i] = new(rvtVolume, maxGridCount, chunkSize, heightmapSize, heightScale, heightBorder);
            m_FreeHeap.Add(0, i);
        }
    }

    /// <summary>Returns the tree of a chunk. If the tree belonged to another chunk, the caller must update it.</summary>
    public DetailQuadTree GetQuadTree(int key, int frameCount)
    {
        if (!m_QuadTreeHash.TryGetValue(key, out int index))
        {
            index = m_FreeHeap.Top();
            m_QuadTreeHash.Remove(m_QuadTrees[index].m_ChunkKey);
            m_QuadTreeHash[key] = index;
        }
        m_FreeHeap.Update((uint)frameCount, index);
        return m_QuadTrees[index];
    }

    public void UpdateFrameCount(int key, int frameCount) => m_FreeHeap.Update((uint)frameCount, m_QuadTreeHash[key]);
}
