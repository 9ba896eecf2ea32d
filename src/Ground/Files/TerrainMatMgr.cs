using System.Collections.Concurrent;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>Streams the exported materials of an open world. There is a file for each chunk.</summary>
/// <param name="scenePath">The directory of the files, with a trailing slash.</param>
/// <param name="chunkSizeInTile">The number of tiles along the side of a chunk.</param>
public sealed class TerrainMatMgr(string scenePath, string sceneName, int chunkSizeInTile) : TileFiles<MatFileData>(mCacheSize)
{
    const int mCacheSize = 64;
    const string Damaged = "the material is incomplete";

    readonly Queue<(TileKey Key, MatFileData Data)> begun = [];
    readonly ConcurrentQueue<MatFileData> dropped = [];
    readonly Dictionary<TileKey, MatFileData> made = [];

    /// <summary>Gets a number that increases when a material is loaded or unloaded. Must be used on the main thread.</summary>
    public int Version { get; private set; }

    /// <summary>
    /// Returns the material of a chunk, or null if it is not loaded. Does not request the material. Must be called on the main
    /// thread.
    /// </summary>
    public MatFileData? FindMade(int x, int z) => made.GetValueOrDefault(new(x, z, 0));

    /// <summary>Returns the material of the chunk that contains a tile, or null if it is not loaded yet.</summary>
    /// <param name="frameCount">
    /// The frame number. Materials that are requested in a frame remain loaded at least until the next one.
    /// </param>
    public MatFileData? GetTerrainMat(int coordX, int coordZ, int frameCount) =>
        Get(new(coordX / chunkSizeInTile, coordZ / chunkSizeInTile, 0), frameCount) is { IsMade: true } made ? made : null;

    protected override string PathOf(TileKey key) => $"{scenePath}{NameOf(key)}.ab";

    protected override MatFileData Read(TileKey key, byte[] file)
    {
        // Reading the entry detects damaged bundles.
        BundleFile.Read(file, NameOf(key));
        return new(NameOf(key), file);
    }

    protected override void Arrive() => FinishingQueue.Add(GoOn);

    protected override void Drop(MatFileData content)
    {
        dropped.Enqueue(content);
        FinishingQueue.Add(() => UnloadNext());
    }

    bool UnloadNext()
    {
        if (!dropped.TryDequeue(out MatFileData? next))
            return false;
        next.Unload();
        if (made.ContainsValue(next))
            made.Remove(made.First(chunk => chunk.Value == next).Key);
        Version++;
        return true;
    }

    /// <summary>
    /// Performs one step: uploads a material whose textures were decoded since an earlier frame, or starts to load the next one.
    /// </summary>
    void GoOn()
    {
        if (begun.TryDequeue(out var material))
        {
            if (!material.Data.Upload())
                NoteFault(material.Key, Damaged);
            else if (material.Data.IsMade)
                made[material.Key] = material.Data;
            Version++;
            NoteNews();
        }
        else if (TakeArrived() is { } next)
            Begin(next.Key, next.Content);
    }

    void Begin(TileKey key, MatFileData data)
    {
        // Unload dropped materials first. Otherwise the new material could share their textures, which would be destroyed later.
        while (UnloadNext()) { }
        if (data.Make())
            MainThread.Post(() =>
            {
                begun.Enqueue((key, data));
                FinishingQueue.Add(GoOn);
            });
        else
            NoteFault(key, Damaged);
    }

    string NameOf(TileKey key) => $"{sceneName}_mip{key.Mip}_{key.X}_{key.Z}";
}
