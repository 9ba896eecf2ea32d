using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

/// <summary>
/// The terrain of a large map whose chunks are loaded and unloaded. Pages are only requested for chunks whose terrain was found.
/// </summary>
public sealed partial class SandboxRVTVolume : ChunkedRVTVolume
{
    // Used by the worker: chunks with terrain, unused trees, and pending changes.
    readonly Dictionary<int, Chunk> chunks = [];
    readonly Stack<TerrainChunkQuadTree> freeTrees = [];
    readonly Queue<Change> pendingChanges = [];

    Vector2[]? heightBoundsInfo;

    /// <param name="mapOrigin">
    /// The minimum corner of the map. Its x and z coordinates must be multiples of the chunk size.
    /// </param>
    /// <param name="tileHeightInfo">The minimum and maximum height of each tile of the map, row by row.</param>
    /// <param name="chunkHoles">The keys of the chunks without terrain, see <see cref="TerrainChunkKey"/>.</param>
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
        if (!TryInitMap(mapOrigin, mapChunkSize, mapSizeInChunks, mapTileSize, physicalTileSize, chunkHoles))
            return;
        (m_MapHeightScale, heightBoundsInfo) = (mapHeightSacle, tileHeightInfo);
        m_MaxVTMipLevel = int.Min(CoarsestLevel, int.Log2(m_ChunkSizeInTiles));
        m_Valid = true;
    }

    public override void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType) =>
        CreateSpaces(sys, rvtType, m_MapTileSize, Vector2.one, LoadMatFileData);

    public override void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat)
    {
        while (pendingChanges.TryDequeue(out Change change))
            ApplyChange(change);
        ClearRequests();
        FrustumPlanes planes = GetFrustumPlanes(worldMat, projMat);
        foreach (Chunk chunk in chunks.Values)
        {
            chunk.Tree.UpdateVisibility(pos, planes, ignoreCamHeight: true);
            RequestColors(chunk.Tree.GatherRequestInfo(), chunk.Terrain);
            RequestHeights(chunk.X, chunk.Z, chunk.Terrain);
        }
    }

    public override void ShowLODInfo(string scenename, bool show)
    {
        foreach (Chunk chunk in chunks.Values)
            chunk.Tree.ShowLODInfo(scenename, show);
    }

    public override void UpdateLODInfo()
    {
        foreach (Chunk chunk in chunks.Values)
            chunk.Tree.UpdateLODInfo();
    }

    void ApplyChange(Change change)
    {
        if (chunks.Remove(change.Key, out Chunk? previousChunk))
        {
            previousChunk.Tree.UpdateDecals([]);
            freeTrees.Push(previousChunk.Tree);
        }
        if (change.Terrain is not { } terrain)
            return;
        TerrainChunkKey.Decode(change.Key, out int x, out int z);
        if (!freeTrees.TryPop(out TerrainChunkQuadTree? tree))
            tree = new(this, m_ChunkSizeInTiles, m_MapChunkSize, m_ChunkSizeInTiles * MapSizeInChunks.x);
        tree.UpdateQuadTree(new(x * m_MapChunkSize, 0f, z * m_MapChunkSize), m_Position, heightBoundsInfo, terrain.heightRange);
        tree.UpdateDecals(change.Items);
        Chunk chunk = new(tree, terrain, x - m_OriginChunkX, z - m_OriginChunkZ);
        chunks[change.Key] = chunk;
        // The chunk may have been loaded before with other terrain.
        RepaintChunk(chunk.X, chunk.Z);
    }

    MatFileData? LoadMatFileData(int x, int z, int mipLevel, out ItemRenderInfo[]? decalRenderInfo)
    {
        int size = m_ChunkSizeInTiles;
        int key = TerrainChunkKey.Encode(m_OriginChunkX + x / size, m_OriginChunkZ + z / size);
        decalRenderInfo = chunks.TryGetValue(key, out Chunk? chunk)
            ? chunk.Tree.GetIntersectDecals(x % size, z % size, mipLevel)
            : null;
        return null;
    }

    /// <summary>A chunk with terrain and its coordinates on the map.</summary>
    sealed record Chunk(TerrainChunkQuadTree Tree, TerrainInfo Terrain, int X, int Z);

    /// <summary>The new terrain of a chunk with its items. The terrain is null if it was removed.</summary>
    readonly record struct Change(int Key, TerrainInfo? Terrain, List<ItemRenderInfo> Items);
}
