using System.Collections.Concurrent;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>Streams the exported materials of an open world. There is a file for each chunk.</summary>
/// <param name="scenePath">The directory of the files, with a trailing slash.</param>
/// <param name="chunkSizeInTile">The number of tiles along the side of a chunk.</param>
public sealed class TerrainMatMgr(string scenePath, string sceneName, int chunkSizeInTile)
    : TileFileCache<MatFileData>(mCacheSize)
{
    const int mCacheSize = 64;
    const string IncompleteMessage = "the material is incomplete";

    readonly Queue<(TileKey Key, MatFileData Data)> materialsToUpload = [];
    readonly ConcurrentQueue<MatFileData> materialsToUnload = [];
    readonly Dictionary<TileKey, MatFileData> readyMaterials = [];

    /// <summary>Gets a number that increases when a material is loaded or unloaded. Must be used on the main thread.</summary>
    public int Version { get; private set; }

    /// <summary>
    /// Returns the material of a chunk, or null if it is not loaded. Does not request the material. Must be called on the main
    /// thread.
    /// </summary>
    public MatFileData? FindReadyMaterial(int x, int z) => readyMaterials.GetValueOrDefault(new(x, z, 0));

    /// <summary>Returns the material of the chunk that contains a tile, or null if it is not loaded yet.</summary>
    /// <param name="frameCount">
    /// The consecutive number of the terrain update. Materials that are requested in an update remain loaded at least until the
    /// next one.
    /// </param>
    public MatFileData? GetTerrainMat(int coordX, int coordZ, int frameCount) =>
        Get(new(coordX / chunkSizeInTile, coordZ / chunkSizeInTile, 0), frameCount) is { IsReady: true } material
            ? material
            : null;

    protected override string GetPath(TileKey key) => $"{scenePath}{GetName(key)}.ab";

    protected override MatFileData Read(TileKey key, byte[] data)
    {
        // Reading the entry detects damaged bundles.
        BundleFile.Read(data, GetName(key));
        return new(GetName(key), data);
    }

    protected override void OnFileLoaded() => CompletionQueue.Add(ProcessNextMaterial);

    protected override void Release(MatFileData content)
    {
        materialsToUnload.Enqueue(content);
        CompletionQueue.Add(() => UnloadNextMaterial());
    }

    bool UnloadNextMaterial()
    {
        if (!materialsToUnload.TryDequeue(out MatFileData? material))
            return false;
        material.Unload();
        if (readyMaterials.ContainsValue(material))
            readyMaterials.Remove(readyMaterials.First(entry => entry.Value == material).Key);
        Version++;
        return true;
    }

    /// <summary>
    /// Performs one step: uploads a material whose textures were decoded since an earlier frame, or starts to load the next one.
    /// </summary>
    void ProcessNextMaterial()
    {
        if (materialsToUpload.TryDequeue(out var material))
        {
            if (!material.Data.Upload())
                MarkFailed(material.Key, IncompleteMessage);
            else if (material.Data.IsReady)
                readyMaterials[material.Key] = material.Data;
            Version++;
            ReportNewFiles();
        }
        else if (TakeLoadedFile() is { } file)
            StartLoading(file.Key, file.Content);
    }

    void StartLoading(TileKey key, MatFileData material)
    {
        // Unload dropped materials first. Otherwise the new material could share their textures, which would be destroyed later.
        while (UnloadNextMaterial()) { }
        if (material.Load())
            MainThread.Post(() =>
            {
                materialsToUpload.Enqueue((key, material));
                CompletionQueue.Add(ProcessNextMaterial);
            });
        else
            MarkFailed(key, IncompleteMessage);
    }

    string GetName(TileKey key) => $"{sceneName}_mip{key.Mip}_{key.X}_{key.Z}";
}
