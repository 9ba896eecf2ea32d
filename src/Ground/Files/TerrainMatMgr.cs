using System.Collections.Concurrent;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The exported materials of an open world: a file for each chunk.</summary>
/// <param name="scenePath">The folder of the files, with a slash at its end.</param>
/// <param name="chunkSizeInTile">How many tiles a chunk has along a side.</param>
public sealed class TerrainMatMgr(string scenePath, string sceneName, int chunkSizeInTile) : TileFiles<MatFileData>(mCacheSize)
{
    const int mCacheSize = 64;
    const string Damaged = "it holds no whole material";

    readonly Queue<(TileKey Key, MatFileData Data)> begun = [];
    readonly ConcurrentQueue<MatFileData> dropped = [];
    readonly Dictionary<TileKey, MatFileData> made = [];

    /// <summary>Main thread: counts the materials that have come and gone.</summary>
    public int Version { get; private set; }

    /// <summary>Main thread: the material of a chunk, if it is here. Whoever needs it has to ask for it, too.</summary>
    public MatFileData? FindMade(int x, int z) => made.GetValueOrDefault(new(x, z, 0));

    /// <summary>The material of the chunk that a tile lies in, or null while it is not here.</summary>
    /// <param name="frameCount">Counts up. What is needed now is still there in the next frame.</param>
    public MatFileData? GetTerrainMat(int coordX, int coordZ, int frameCount) =>
        Get(new(coordX / chunkSizeInTile, coordZ / chunkSizeInTile, 0), frameCount) is { IsMade: true } made ? made : null;

    protected override string PathOf(TileKey key) => $"{scenePath}{NameOf(key)}.ab";

    protected override MatFileData Read(TileKey key, byte[] file)
    {
        // A bundle that does not hold it is damaged.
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

    /// <summary>One step: ends what an earlier frame has begun, whose pictures are unpacked by now, or begins with another one.</summary>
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
        // One of them may be of the same chunk, whose pictures would be found in it, and then be destroyed with it.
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
