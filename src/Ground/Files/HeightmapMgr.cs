using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Streams the exported height maps of an open world. There is a file for each chunk, and coarser files that cover 2, 4 or more
/// chunks along a side.
/// </summary>
/// <param name="scenePath">The directory of the files, with a trailing slash.</param>
/// <param name="heightmapSize">The number of samples per row, including the border.</param>
public sealed class HeightmapMgr(string scenePath, string sceneName, int heightmapSize) : TileFileCache<HeightData>(mCacheSize)
{
    const int mCacheSize = 32;

    /// <summary>Returns the height map that contains a chunk, or null if it is not loaded yet.</summary>
    /// <param name="coordX">The x coordinate of the chunk, in chunks from the corner of the map.</param>
    /// <param name="frameCount">
    /// The consecutive number of the terrain update. Height maps that are requested in an update remain loaded at least until
    /// the next one.
    /// </param>
    public HeightData? GetHeightmap(int coordX, int coordZ, int frameCount, int mipLevel) =>
        Get(new(coordX >> mipLevel, coordZ >> mipLevel, mipLevel), frameCount);

    protected override string GetPath(TileKey key) => $"{scenePath}{GetName(key)}.ab";

    protected override HeightData Read(TileKey key, byte[] data)
    {
        HeightData heights = new(heightmapSize);
        heights.UpdateData(key.X, key.Z, key.Mip, BundleFile.Read(data, GetName(key)));
        return heights;
    }

    protected override void Release(HeightData content) => CompletionQueue.Add(content.Dispose);

    string GetName(TileKey key) => $"{sceneName}_mip{key.Mip}_{key.X}_{key.Z}_H";
}
