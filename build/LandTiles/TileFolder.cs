using Engine;

namespace LandTiles;

/// <summary>
/// The directory of a scene's terrain files, which is next to the scene file. Each file is a separate bundle.
/// </summary>
/// <param name="content">The content directory to which the files are written.</param>
/// <param name="scenePath">The path of the scene file relative to the content directory.</param>
public sealed class TileFolder(string content, string scenePath)
{
    readonly string scene = Path.GetFileNameWithoutExtension(scenePath);
    readonly string folder = Path.GetDirectoryName(scenePath) + "/RVTRelease/";

    /// <summary>Returns the path of a height tile without the extension.</summary>
    internal string HeightsAt(int level, int x, int z) => $"{folder}Heightmap/{scene}_mip{level}_{x}_{z}_H";

    /// <summary>Returns the path of a chunk's material without the extension.</summary>
    internal string MaterialAt(int x, int z) => $"{folder}Material/{scene}_mip0_{x}_{z}";

    /// <summary>Writes a bundle. Thread-safe for different paths.</summary>
    internal void Write(string path, params (string Path, byte[] Content)[] assets)
    {
        string file = Path.Combine(content, path + ".ab");
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllBytes(file, BundleFile.Write(assets));
    }
}
