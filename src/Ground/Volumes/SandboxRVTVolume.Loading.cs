using Engine;

namespace NimbraRenderer.RVT;

// The main thread's part: loaded chunks and their terrain objects. The worker receives changes through ApplyChanges.
public partial class SandboxRVTVolume
{
    readonly List<Change> newChanges = [];

    /// <summary>The terrain of each loaded chunk by chunk key, or null if the terrain has not been found yet.</summary>
    readonly Dictionary<int, MeshRenderer?> loadedTerrain = [];

    /// <summary>The terrain of unloaded chunks that is still visible and must still be painted.</summary>
    readonly Dictionary<int, MeshRenderer> unloadedTerrain = [];

    /// <summary>Loaded chunks whose terrain has not been found, with the name of the expected object.</summary>
    readonly Dictionary<int, string> missingTerrainNames = [];
    readonly HashSet<int> chunksWithoutMaterial = [];

    /// <summary>
    /// Terrain that was loaded for a chunk before its previous terrain was removed, for example when a part of the map is
    /// replaced.
    /// </summary>
    readonly Dictionary<int, SceneObject> replacementTerrain = [];

    public override bool HasPendingChanges => newChanges.Count > 0;

    /// <summary>
    /// Adds a loaded chunk. Its terrain is the object with the name of the scene and the coordinates of the chunk, such as
    /// "Sandbox_3_1".
    /// </summary>
    public void OnTerrainChunkLoaded(int x, int z)
    {
        if (RegisterChunk(x, z, out int key))
            TryGetChunkMaterial(x, z, key);
    }

    /// <summary>
    /// Adds a loaded chunk with its terrain object, which can have decals and roads, see <see cref="BakeToRVTComponent"/>.
    /// </summary>
    public void OnTerrainChunkLoaded(int x, int z, SceneObject terrainObj)
    {
        if (RegisterChunk(x, z, out int key))
            ShowTerrain(x, z, key, terrainObj, terrainObj.GetComponent<MeshRenderer>()?.sharedMaterial);
        else if (loadedTerrain.ContainsKey(key))
            replacementTerrain[key] = terrainObj;
    }

    /// <summary>Removes a chunk. Does nothing if the chunk is not loaded.</summary>
    public void OnTerrainChunkUnLoaded(int x, int z)
    {
        int key = TerrainChunkKey.Encode(x, z);
        if (!loadedTerrain.Remove(key, out MeshRenderer? renderer))
            return;
        missingTerrainNames.Remove(key);
        chunksWithoutMaterial.Remove(key);
        if (renderer is not null)
            unloadedTerrain[key] = renderer;
        replacementTerrain.Remove(key);
    }

    /// <summary>
    /// Removes a chunk if the given object is its terrain. If other terrain was loaded for the chunk since then, that terrain
    /// is added instead.
    /// </summary>
    public void OnTerrainChunkUnLoaded(int x, int z, SceneObject terrainObj)
    {
        int key = TerrainChunkKey.Encode(x, z);
        if (loadedTerrain.GetValueOrDefault(key)?.sceneObject != terrainObj)
            return;
        replacementTerrain.Remove(key, out SceneObject? replacement);
        OnTerrainChunkUnLoaded(x, z);
        if (replacement.Exists())
            OnTerrainChunkLoaded(x, z, replacement);
    }

    /// <summary>Searches for terrain that has not been found yet. Must be called in every frame.</summary>
    public void UpdateTerrainChunkMats()
    {
        foreach (int key in missingTerrainNames.Keys)
        {
            TerrainChunkKey.Decode(key, out int x, out int z);
            TryGetChunkMaterial(x, z, key);
        }
    }

    public override bool ApplyChanges()
    {
        RemoveHiddenTerrain();
        bool hasChanges = newChanges.Count > 0;
        foreach (Change change in newChanges)
            pendingChanges.Enqueue(change);
        newChanges.Clear();
        foreach (Chunk chunk in chunks.Values)
        {
            if (!chunk.Terrain.UpdateMaterial())
                continue;
            RepaintChunk(chunk.X, chunk.Z);
            hasChanges = true;
        }
        return hasChanges;
    }

    bool RegisterChunk(int x, int z, out int key)
    {
        key = TerrainChunkKey.Encode(x, z);
        if ((uint)(x - m_OriginChunkX) >= MapSizeInChunks.x || (uint)(z - m_OriginChunkZ) >= MapSizeInChunks.y)
        {
            Debug.LogError($"Sandbox terrain chunk {x}-{z} is not on the map");
            return false;
        }
        if (!loadedTerrain.TryAdd(key, null))
        {
            if (loadedTerrain[key]?.sceneObject.scene is not { IsUnloading: true })
                Debug.LogError($"Sandbox terrain chunk loaded duplicate: {x}-{z} ???");
            return false;
        }
        if (!m_ChunkHoles.Contains(key))
            missingTerrainNames[key] = $"{m_SceneName}_{x}_{z}";
        return true;
    }

    void TryGetChunkMaterial(int x, int z, int key)
    {
        string name = missingTerrainNames.GetValueOrDefault(key) ?? $"{m_SceneName}_{x}_{z}";
        // While a part of the map is being replaced, the previous object still exists.
        if (SceneObject.Find(name) is { scene.IsUnloading: false } terrain)
            ShowTerrain(x, z, key, terrain, terrain.GetComponent<MeshRenderer>()?.material);
    }

    void ShowTerrain(int x, int z, int key, SceneObject terrain, Material? material)
    {
        if (!material.Exists())
        {
            if (chunksWithoutMaterial.Add(key))
                Debug.LogError($"Chunk{x}-{z} have no Terrain Material????");
            return;
        }
        terrain.layer = LayerMask.NameToLayer("Terrain");
        missingTerrainNames.Remove(key);
        unloadedTerrain.Remove(key);
        MeshRenderer renderer = terrain.GetComponent<MeshRenderer>()!;
        loadedTerrain[key] = renderer;
        TerrainInfo.EnableTiles(renderer);
        newChanges.Add(new(key, new(renderer, material), GetChunkItemInfo(terrain.transform)));
    }

    /// <summary>Removes terrain that is no longer visible. Its object may already be the terrain of another chunk.</summary>
    void RemoveHiddenTerrain()
    {
        foreach (var (key, renderer) in unloadedTerrain)
        {
            if (renderer.Exists() && renderer.isActiveAndEnabled && !loadedTerrain.ContainsValue(renderer))
                continue;
            unloadedTerrain.Remove(key);
            newChanges.Add(new(key, null, []));
        }
    }

    /// <summary>Returns the items on a chunk: the direct children of its terrain on the layer "Decal".</summary>
    static List<ItemRenderInfo> GetChunkItemInfo(Transform root)
    {
        int layer = LayerMask.NameToLayer("Decal");
        List<ItemRenderInfo> items = [];
        for (int i = 0; i < root.childCount; i++)
        {
            SceneObject child = root.GetChild(i).sceneObject;
            if (child.layer == layer && ItemRenderInfo.Create(child, root) is { } item)
                items.Add(item);
        }
        return items;
    }
}
