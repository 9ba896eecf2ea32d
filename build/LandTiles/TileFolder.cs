using Engine;

namespace LandTiles;

/// <summary>The files of a scene's land. Each is a bundle of its own, below the folder that has the scene.</summary>
/// <param name="content">The content folder that the files are written into.</param>
/// <param name="scenePath">The path of the scene's file below it.</param>
public sealed class TileFolder(string content, string scenePath)
{
    readonly string scene = Path.GetFileNameWithoutExtension(scenePath);
    readonly string folder = Path.GetDirectoryName(scenePath) + "/RVTRelease/";

    /// <summary>The path of a tile of heights, without an ending.</summary>
    internal string HeightsAt(int level, int x, int z) => $"{folder}Heightmap/{scene}_mip{level}_{x}_{z}_H";

    /// <summary>The path of a chunk's material, without an ending.</summary>
    internal string MaterialAt(int x, int z) => $"{folder}Material/{scene}_mip0_{x}_{z}";

    /// <summary>Any thread may write.</summary>
    internal void Write(string path, params (string Path, byte[] Content)[] assets)
    {
        string file = Path.Combine(content, path + ".ab");
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllBytes(file, BundleFile.Write(assets));
    }
}
