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

    protected override void Drop(MatFileData content) => FinishingQueue.Add(content.Unload);

    /// <summary>One step: ends what an earlier frame has begun, whose pictures are unpacked by now, or begins with another one.</summary>
    void GoOn()
    {
        if (begun.TryDequeue(out var material))
        {
            if (!material.Data.Upload())
                NoteFault(material.Key, Damaged);
            NoteNews();
        }
        else if (TakeArrived() is { } next)
            Begin(next.Key, next.Content);
    }

    void Begin(TileKey key, MatFileData data)
    {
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
