using Engine;

namespace NimbraRenderer.RVT;

// The main thread's part: loaded chunks and their terrain objects. The worker receives changes through TakeChanges.
public partial class SandboxRVTVolume
{
    readonly List<Change> news = [];

    /// <summary>The loaded chunks and their terrain, or null if it has not been found yet.</summary>
    readonly Dictionary<int, MeshRenderer?> loaded = [];

    /// <summary>The terrain of unloaded chunks that is still visible and must still be painted.</summary>
    readonly Dictionary<int, MeshRenderer> leaving = [];

    /// <summary>Loaded chunks whose terrain has not been found, with the name of the expected object.</summary>
    readonly Dictionary<int, string> waiting = [];
    readonly HashSet<int> withoutMaterial = [];

    /// <summary>
    /// Terrain that was loaded for a chunk before its previous terrain was removed, for example when a part of the map is
    /// replaced.
    /// </summary>
    readonly Dictionary<int, SceneObject> next = [];

    public override bool HasNews => news.Count > 0;

    /// <summary>
    /// Adds a loaded chunk. Its terrain is the object with the name of the scene and the coordinates of the chunk, such as
    /// "Sandbox_3_1".
    /// </summary>
    public void OnTerrainChunkLoaded(int x, int z)
    {
        if (NoteLoaded(x, z, out int key))
            TryGetChunkMaterial(x, z, key);
    }

    /// <summary>
    /// Adds a loaded chunk with its terrain object, which can have decals and roads, see <see cref="BakeToRVTComponent"/>.
    /// </summary>
    public void OnTerrainChunkLoaded(int x, int z, SceneObject terrainObj)
    {
        if (NoteLoaded(x, z, out int key))
            Show(x, z, key, terrainObj, terrainObj.GetComponent<MeshRenderer>()?.sharedMaterial);
        else if (loaded.ContainsKey(key))
            next[key] = terrainObj;
    }

    /// <summary>Removes a chunk. Does nothing if the chunk is not loaded.</summary>
    public void OnTerrainChunkUnLoaded(int x, int z)
    {
        int key = TerrainChunkKey.Encode(x, z);
        if (!loaded.Remove(key, out MeshRenderer? ground))
            return;
        waiting.Remove(key);
        withoutMaterial.Remove(key);
        if (ground is not null)
            leaving[key] = ground;
        next.Remove(key);
    }

    /// <summary>Removes the terrain of a chunk. If new terrain was loaded in the meantime, it replaces the removed one.</summary>
    public void OnTerrainChunkUnLoaded(int x, int z, SceneObject terrainObj)
    {
        int key = TerrainChunkKey.Encode(x, z);
        if (loaded.GetValueOrDefault(key)?.sceneObject != terrainObj)
            return;
        next.Remove(key, out SceneObject? other);
        OnTerrainChunkUnLoaded(x, z);
        if (other.Exists())
            OnTerrainChunkLoaded(x, z, other);
    }

    /// <summary>Searches for terrain that has not been found yet. Must be called in every frame.</summary>
    public void UpdateTerrainChunkMats()
    {
        foreach (int key in waiting.Keys)
        {
            TerrainChunkKey.Decode(key, out int x, out int z);
            TryGetChunkMaterial(x, z, key);
        }
    }

    public override bool TakeChanges()
    {
        ForgetWhatHasLeft();
        bool isAny = news.Count > 0;
        foreach (Change change in news)
            changes.Enqueue(change);
        news.Clear();
        foreach (Chunk chunk in m_QuadTrees.Values)
        {
            if (!chunk.Ground.TakeNewMaterial())
                continue;
            PaintAnew(chunk.X, chunk.Z);
            isAny = true;
        }
        return isAny;
    }

    bool NoteLoaded(int x, int z, out int key)
    {
        key = TerrainChunkKey.Encode(x, z);
        if ((uint)(x - m_OriginChunkX) >= MapSize.x || (uint)(z - m_OriginChunkZ) >= MapSize.y)
        {
            Debug.LogError($"Sandbox terrain chunk {x}-{z} is not on the map");
            return false;
        }
        if (!loaded.TryAdd(key, null))
        {
            if (loaded[key]?.sceneObject.scene is not { IsLeaving: true })
                Debug.LogError($"Sandbox terrain chunk loaded duplicate: {x}-{z} ???");
            return false;
        }
        if (!m_ChunkHoles.Contains(key))
            waiting[key] = $"{m_SceneName}_{x}_{z}";
        return true;
    }

    void TryGetChunkMaterial(int x, int z, int key)
    {
        string name = waiting.GetValueOrDefault(key) ?? $"{m_SceneName}_{x}_{z}";
        // While a part of the map is being replaced, the previous object still exists.
        if (SceneObject.Find(name) is { scene.IsLeaving: false } found)
            Show(x, z, key, found, found.GetComponent<MeshRenderer>()?.material);
    }

    void Show(int x, int z, int key, SceneObject terrain, Material? material)
    {
        if (!material.Exists())
        {
            if (withoutMaterial.Add(key))
                Debug.LogError($"Chunk{x}-{z} have no Terrain Material????");
            return;
        }
        terrain.layer = LayerMask.NameToLayer("Terrain");
        waiting.Remove(key);
        leaving.Remove(key);
        MeshRenderer shown = terrain.GetComponent<MeshRenderer>()!;
        loaded[key] = shown;
        TerrainInfo.SetPainted(shown);
        news.Add(new(key, new(shown, material), GetChunkItemInfo(terrain.transform)));
    }

    /// <summary>Removes terrain that is no longer visible. Its object may already be the terrain of another chunk.</summary>
    void ForgetWhatHasLeft()
    {
        foreach (var (key, ground) in leaving)
        {
            if (ground.Exists() && ground.isActiveAndEnabled && !loaded.ContainsValue(ground))
                continue;
            leaving.Remove(key);
            news.Add(new(key, null, []));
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
            if (child.layer == layer && ItemRenderInfo.Of(child, root) is { } item)
                items.Add(item);
        }
        return items;
    }
}
