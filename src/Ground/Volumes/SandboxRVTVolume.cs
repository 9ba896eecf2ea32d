using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

/// <summary>
/// The terrain of a large map whose chunks are loaded and unloaded. Pages are only requested for chunks whose terrain was found.
/// </summary>
public sealed partial class SandboxRVTVolume : ChunkedRVTVolume
{
    // Used by the worker: chunks with terrain, unused trees, and pending changes.
    readonly Dictionary<int, Chunk> m_QuadTrees = [];
    readonly Stack<TerrainChunkQuadTree> m_FreeQuadTrees = [];
    readonly Queue<Change> changes = [];

    Vector2[]? m_HeightBoundsInfo;

    /// <param name="mapOrigin">
    /// The corner of the map. It must be a corner of a chunk, whose coordinates are relative to the world origin.
    /// </param>
    /// <param name="tileHeightInfo">The minimum and maximum height of each tile of the map, row by row.</param>
    /// <param name="chunkHoles">The keys of chunks without terrain.</param>
    public void InitVolume(
        Vector3 mapOrigin,
        float mapChunkSize,
        float mapHeightSacle,
        Vector2Int mapSizeInChunks,
        int mapTileSize,
        int physicalTileSize,
        Vector2[]? tileHeightInfo,
        int[]? chunkHoles
    )
    {
        if (!TakeMap(mapOrigin, mapChunkSize, mapSizeInChunks, mapTileSize, physicalTileSize, chunkHoles))
            return;
        (m_MapHeightScale, m_HeightBoundsInfo) = (mapHeightSacle, tileHeightInfo);
        m_MaxVTMipLevel = int.Min(CoarsestLevel, int.Log2(m_ChunkSizeInTiles));
        m_Valid = true;
    }

    public override void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType) =>
        MakeSpaces(sys, rvtType, m_MapTileSize, Vector2.one, LoadMatFileData);

    public override void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat)
    {
        while (changes.TryDequeue(out Change change))
            Apply(change);
        ForgetRequests();
        FrustumPlanes planes = PlanesOf(worldMat, projMat);
        foreach (Chunk chunk in m_QuadTrees.Values)
        {
            chunk.Tree.UpdateVisibility(pos, planes, ignoreCamHeight: true);
            AskForColor(chunk.Tree.GatherRequestInfo(), chunk.Ground);
            AskForHeights(chunk.X, chunk.Z, chunk.Ground);
        }
    }

    public override void ShowLODInfo(string scenename, bool show)
    {
        foreach (Chunk chunk in m_QuadTrees.Values)
            chunk.Tree.ShowLODInfo(scenename, show);
    }

    public override void UpdateLODInfo()
    {
        foreach (Chunk chunk in m_QuadTrees.Values)
            chunk.Tree.UpdateLODInfo();
    }

    void Apply(Change change)
    {
        if (m_QuadTrees.Remove(change.Key, out Chunk? gone))
        {
            gone.Tree.UpdateDecals([]);
            m_FreeQuadTrees.Push(gone.Tree);
        }
        if (change.Ground is not { } ground)
            return;
        TerrainChunkKey.Decode(change.Key, out int x, out int z);
        if (!m_FreeQuadTrees.TryPop(out TerrainChunkQuadTree? tree))
            tree = new(this, m_ChunkSizeInTiles, m_MapChunkSize, m_ChunkSizeInTiles * MapSize.x);
        tree.UpdateQuadTree(new(x * m_MapChunkSize, 0f, z * m_MapChunkSize), m_Position, m_HeightBoundsInfo, ground.heights);
        tree.UpdateDecals(change.Items);
        Chunk chunk = new(tree, ground, x - m_OriginChunkX, z - m_OriginChunkZ);
        m_QuadTrees[change.Key] = chunk;
        // The chunk may have been loaded before with other terrain.
        PaintAnew(chunk.X, chunk.Z);
    }

    MatFileData? LoadMatFileData(int x, int z, int mipLevel, out ItemRenderInfo[]? decalRenderInfo)
    {
        int size = m_ChunkSizeInTiles;
        int key = TerrainChunkKey.Encode(m_OriginChunkX + x / size, m_OriginChunkZ + z / size);
        decalRenderInfo = m_QuadTrees.TryGetValue(key, out Chunk? chunk)
            ? chunk.Tree.GetIntersectDecals(x % size, z % size, mipLevel)
            : null;
        return null;
    }

    /// <summary>A chunk with terrain and its coordinates on the map.</summary>
    sealed record Chunk(TerrainChunkQuadTree Tree, TerrainInfo Ground, int X, int Z);

    /// <summary>The new terrain of a chunk with its items, or null if it was removed.</summary>
    readonly record struct Change(int Key, TerrainInfo? Ground, List<ItemRenderInfo> Items);
}
