using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The exported materials of an open world: a file for each chunk.</summary>
/// <param name="scenePath">The folder of the files, with a slash at its end.</param>
/// <param name="chunkSizeInTile">How many tiles a chunk has along a side.</param>
public sealed class TerrainMatMgr(string scenePath, string sceneName, int chunkSizeInTile) : TileFiles<MatFileData>(mCacheSize)
{
    const int mCacheSize = 64;
    const string Damaged = "it holds no whole material";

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

    protected override void Arrive(TileKey key, MatFileData content) => FinishingQueue.Add(() => Make(key, content));

    protected override void Drop(MatFileData content) => FinishingQueue.Add(content.Unload);

    /// <summary>What one frame begins a later one ends: its pictures are unpacked until then.</summary>
    void Make(TileKey key, MatFileData data)
    {
        if (IsOver)
            return;
        if (!data.Make())
        {
            NoteFault(key, Damaged);
            return;
        }
        MainThread.Post(() =>
            FinishingQueue.Add(() =>
            {
                if (!data.Upload())
                    NoteFault(key, Damaged);
                NoteNews();
            })
        );
    }

    string NameOf(TileKey key) => $"{sceneName}_mip{key.Mip}_{key.X}_{key.Z}";
}
