using Engine;

namespace NimbraRenderer.RVT;

// The chunks around the camera, for which the heights and items of each page are known.
public sealed partial class RVTVolume
{
    /// <summary>The maximum distance of the detailed chunks from the camera's chunk, in chunks.</summary>
    const int detailRange = 1;

    /// <summary>The number of cached trees: enough for the chunks around the camera and for some that it has just left.</summary>
    const int DetailTreeCount = (2 * detailRange + 1) * (2 * detailRange + 3) + 1;

    readonly Dictionary<int, DetailQuadTree> detailQuadTrees = [];
    DetailQuadTreeCache? detailQuadTreeCache;
    List<ItemRenderInfo> items = [];

    /// <summary>Gets the keys of the chunks with a detailed tree.</summary>
    internal IReadOnlyCollection<int> DetailedChunks => detailQuadTrees.Keys;

    /// <summary>Sets the decals and roads on the terrain.</summary>
    public void InitItemInfo(List<ItemRenderInfo> decalInfoList)
    {
        items = decalInfoList;
        baseQuadTree?.UpdateDecals(decalInfoList);
    }

    void InitDetailQuadTree() =>
        detailQuadTreeCache = new(
            DetailTreeCount,
            this,
            m_ChunkSizeInTiles,
            m_MapChunkSize,
            heightmapSize,
            m_MapHeightScale,
            VirtualTextureConfig.VirtualHeightmapBorderSize
        );

    /// <summary>Updates the detailed chunks. New chunks are added as soon as their heights are loaded.</summary>
    void UpdateDetailQuadTree(Vector3 camPos)
    {
        int centerX = (int)MathF.Floor(camPos.x / m_MapChunkSize);
        int centerZ = (int)MathF.Floor(camPos.z / m_MapChunkSize);
        foreach (int key in detailQuadTrees.Keys)
        {
            TerrainChunkKey.Decode(key, out int x, out int z);
            if (int.Max(int.Abs(x - centerX), int.Abs(z - centerZ)) > detailRange)
                detailQuadTrees.Remove(key);
            else
                detailQuadTreeCache!.UpdateFrameCount(key, pass);
        }
        for (int x = centerX - detailRange; x <= centerX + detailRange; x++)
        for (int z = centerZ - detailRange; z <= centerZ + detailRange; z++)
        {
            if (!HasTerrain(x, z, out int key))
                continue;
            // Request the material in advance, so that the chunk can be painted immediately when it becomes visible.
            int tiles = m_ChunkSizeInTiles;
            terrainMatMgr!.GetTerrainMat((x - m_OriginChunkX) * tiles, (z - m_OriginChunkZ) * tiles, pass);
            if (!detailQuadTrees.ContainsKey(key))
                AddDetailTree(x, z, key);
        }
    }

    void AddDetailTree(int x, int z, int key)
    {
        if (heightmapMgr!.GetHeightmap(x - m_OriginChunkX, z - m_OriginChunkZ, pass, 0) is not { } heights)
            return;
        DetailQuadTree tree = detailQuadTreeCache!.GetQuadTree(key, pass);
        if (tree.m_ChunkKey != key)
        {
            tree.UpdateQuadTree(key, new(x * m_MapChunkSize, 0f, z * m_MapChunkSize), m_Position, heights.GetHeightData());
            tree.UpdateDecals(items);
        }
        detailQuadTrees[key] = tree;
    }

    /// <summary>Returns whether a chunk is part of the map and has terrain.</summary>
    bool HasTerrain(int x, int z, out int key)
    {
        key = 0;
        if ((uint)(x - m_OriginChunkX) >= MapSizeInChunks.x || (uint)(z - m_OriginChunkZ) >= MapSizeInChunks.y)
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
        return detailQuadTrees.TryGetValue(TerrainChunkKey.Encode(m_OriginChunkX + x, m_OriginChunkZ + z), out var tree)
            ? tree.GetHeightRange(globalX, globalZ, mip)
            : chunkHeights[x + z * MapSizeInChunks.x] + new Vector2(m_Position.y, m_Position.y);
    }

    /// <summary>Returns the items on a page. For distant chunks, all items of the chunk are returned.</summary>
    ItemRenderInfo[]? FindItems(int x, int z, int mipLevel)
    {
        int size = m_ChunkSizeInTiles;
        int key = TerrainChunkKey.Encode(m_OriginChunkX + x / size, m_OriginChunkZ + z / size);
        return detailQuadTrees.TryGetValue(key, out DetailQuadTree? tree)
            ? tree.GetIntersectDecals(x % size, z % size, mipLevel)
            : baseQuadTree!.GetIntersectDecals(x / size, z / size, 0);
    }
}
