using Engine;

namespace NimbraRenderer.RVT;

// The chunks around the camera, for which the heights and items of each page are known.
public sealed partial class RVTVolume
{
    /// <summary>The maximum distance from the camera's chunk, in chunks.</summary>
    const int m_DetailRange = 1;

    /// <summary>The number of cached trees: enough for the chunks around the camera and for some that it has just left.</summary>
    const int DetailTrees = (2 * m_DetailRange + 1) * (2 * m_DetailRange + 3) + 1;

    readonly Dictionary<int, DetailQuadTree> m_DetailQuadTree = [];
    DetailQuadTreeCache? m_DetailQuadTreeCache;
    List<ItemRenderInfo> m_EditorDecalList = [];

    /// <summary>Gets the keys of the chunks with a detailed tree.</summary>
    internal IReadOnlyCollection<int> DetailedChunks => m_DetailQuadTree.Keys;

    /// <summary>Sets the decals and roads on the terrain.</summary>
    public void InitItemInfo(List<ItemRenderInfo> decalInfoList)
    {
        m_EditorDecalList = decalInfoList;
        m_BaseQuadTree?.UpdateDecals(decalInfoList);
    }

    void InitDetailQuadTree() =>
        m_DetailQuadTreeCache = new(
            DetailTrees,
            this,
            m_ChunkSizeInTiles,
            m_MapChunkSize,
            m_HeightmapSize,
            m_MapHeightScale,
            VirtualTextureConfig.VirtualHeightmapBorderSize
        );

    /// <summary>Updates the detailed chunks. New chunks are added as soon as their heights are loaded.</summary>
    void UpdateDetailQuadTree(Vector3 camPos)
    {
        int middleX = (int)MathF.Floor(camPos.x / m_MapChunkSize);
        int middleZ = (int)MathF.Floor(camPos.z / m_MapChunkSize);
        foreach (int key in m_DetailQuadTree.Keys)
        {
            TerrainChunkKey.Decode(key, out int x, out int z);
            if (int.Max(int.Abs(x - middleX), int.Abs(z - middleZ)) > m_DetailRange)
                m_DetailQuadTree.Remove(key);
            else
                m_DetailQuadTreeCache!.UpdateFrameCount(key, pass);
        }
        for (int x = middleX - m_DetailRange; x <= middleX + m_DetailRange; x++)
        for (int z = middleZ - m_DetailRange; z <= middleZ + m_DetailRange; z++)
        {
            if (!HasGround(x, z, out int key))
                continue;
            // Request the material in advance, so that the chunk can be painted immediately when it becomes visible.
            int tiles = m_ChunkSizeInTiles;
            m_TerrainMatMgr!.GetTerrainMat((x - m_OriginChunkX) * tiles, (z - m_OriginChunkZ) * tiles, pass);
            if (!m_DetailQuadTree.ContainsKey(key))
                AddDetailTree(x, z, key);
        }
    }

    void AddDetailTree(int x, int z, int key)
    {
        if (m_HeightmapMgr!.GetHeightmap(x - m_OriginChunkX, z - m_OriginChunkZ, pass, 0) is not { } heights)
            return;
        DetailQuadTree tree = m_DetailQuadTreeCache!.GetQuadTree(key, pass);
        if (tree.m_ChunkKey != key)
        {
            tree.UpdateQuadTree(key, new(x * m_MapChunkSize, 0f, z * m_MapChunkSize), m_Position, heights.GetHeightData());
            tree.UpdateDecals(m_EditorDecalList);
        }
        m_DetailQuadTree[key] = tree;
    }

    /// <summary>Returns whether a chunk is part of the map and has terrain.</summary>
    bool HasGround(int x, int z, out int key)
    {
        key = 0;
        if ((uint)(x - m_OriginChunkX) >= MapSize.x || (uint)(z - m_OriginChunkZ) >= MapSize.y)
            return false;
        key = TerrainChunkKey.Encode(x, z);
        return !m_ChunkHoles.Contains(key);
    }

    /// <summary>
    /// Returns the height range of a page in world space, or of its complete chunk if the chunk is not detailed.
    /// </summary>
    Vector2 GetHeightRange(int globalX, int globalZ, int mip)
    {
        int x = globalX / m_ChunkSizeInTiles;
        int z = globalZ / m_ChunkSizeInTiles;
        return m_DetailQuadTree.TryGetValue(TerrainChunkKey.Encode(m_OriginChunkX + x, m_OriginChunkZ + z), out var tree)
            ? tree.GetHeightRange(globalX, globalZ, mip)
            : heights[x + z * MapSize.x] + new Vector2(m_Position.y, m_Position.y);
    }

    /// <summary>Returns the items on a page. For distant chunks, all items of the chunk are returned.</summary>
    ItemRenderInfo[]? FindItems(int x, int z, int mipLevel)
    {
        int size = m_ChunkSizeInTiles;
        int key = TerrainChunkKey.Encode(m_OriginChunkX + x / size, m_OriginChunkZ + z / size);
        return m_DetailQuadTree.TryGetValue(key, out DetailQuadTree? tree)
            ? tree.GetIntersectDecals(x % size, z % size, mipLevel)
            : m_BaseQuadTree!.GetIntersectDecals(x / size, z / size, 0);
    }
}
