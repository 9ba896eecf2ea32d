using Engine;

namespace TerrainTiles;

/// <summary>
/// The directory of a scene's terrain files, which is next to the scene file. Each file is a separate bundle.
/// </summary>
/// <param name="contentDirectory">The content directory to which the files are written.</param>
/// <param name="scenePath">The path of the scene file relative to the content directory.</param>
public sealed class TileDirectory(string contentDirectory, string scenePath)
{
    readonly string sceneName = Path.GetFileNameWithoutExtension(scenePath);
    readonly string tileDirectory = Path.GetDirectoryName(scenePath) + "/RVTRelease/";

    /// <summary>Returns the path of a height tile without the extension.</summary>
    internal string GetHeightPath(int level, int x, int z) => $"{tileDirectory}Heightmap/{sceneName}_mip{level}_{x}_{z}_H";

    /// <summary>Returns the path of a chunk's material without the extension.</summary>
    internal string GetMaterialPath(int x, int z) => $"{tileDirectory}Material/{sceneName}_mip0_{x}_{z}";

    /// <summary>Writes a bundle. Thread-safe for different paths.</summary>
    internal void Write(string path, params (string Path, byte[] Content)[] assets)
    {
        string file = Path.Combine(contentDirectory, path + ".ab");
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllBytes(file, BundleFile.Write(assets));
    }
}
