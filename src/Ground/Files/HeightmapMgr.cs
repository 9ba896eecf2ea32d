using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The exported heights of an open world: a file for each chunk, and coarser ones for 2, 4 and more chunks along a side.</summary>
/// <param name="scenePath">The folder of the files, with a slash at its end.</param>
/// <param name="heightmapSize">How many heights a row has, with the border.</param>
public sealed class HeightmapMgr(string scenePath, string sceneName, int heightmapSize) : TileFiles<HeightData>(mCacheSize)
{
    const int mCacheSize = 32;

    /// <summary>The heights of the piece that a chunk lies in, or null while they are not here.</summary>
    /// <param name="coordX">The chunk, counted from the corner of the map, as <paramref name="coordZ"/>.</param>
    /// <param name="frameCount">Counts up. What is needed now is still there in the next frame.</param>
    public HeightData? GetHeightmap(int coordX, int coordZ, int frameCount, int mipLevel) =>
        Get(new(coordX >> mipLevel, coordZ >> mipLevel, mipLevel), frameCount);

    protected override string PathOf(TileKey key) => $"{scenePath}{NameOf(key)}.ab";

    protected override HeightData Read(TileKey key, byte[] file)
    {
        HeightData heights = new(heightmapSize);
        heights.UpdateData(key.X, key.Z, key.Mip, BundleFile.Read(file, NameOf(key)));
        return heights;
    }

    protected override void Drop(HeightData content) => FinishingQueue.Add(content.Dispose);

    string NameOf(TileKey key) => $"{sceneName}_mip{key.Mip}_{key.X}_{key.Z}_H";
}
