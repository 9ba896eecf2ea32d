/*
 * Turns a path into candidate files and asks the cache for each in turn, which reads a file only
 * when it holds no living asset for it. Scenes bypass the cache and are read at every call.
 */
namespace Engine;

/// <summary>Loads unpacked assets from the content folder. The file name extension can be omitted.</summary>
sealed class ContentAssets : IAssetResolver
{
    readonly AssetCache cache = new();

    public Object? Resolve(string path, Type type)
    {
        // A file without an asset of the type doesn't end the search: "brick" may pass over
        // brick.json and find brick.png.
        foreach (string file in FindFiles(path))
            if (cache.Get(file, type, name => ContentFolder.ReadBytes(name)) is { } asset)
                return asset;
        return null;
    }

    public SceneFile? FindScene(string name)
    {
        string? path = Array.Find(ContentFolder.List("", name + ".json"), SceneFile.IsScene);
        return path is null ? null : new(path, ContentFolder.ReadBytes(path));
    }

    /// <summary>
    /// An exact file name wins alone; otherwise ordinal order keeps the choice independent of the
    /// file system's.
    /// </summary>
    static IEnumerable<string> FindFiles(string path)
    {
        string fullPath = ContentFolder.GetPath(path);
        if (File.Exists(fullPath))
            return [path];
        string directory = Path.GetDirectoryName(fullPath)!;
        return Directory.Exists(directory)
            ? Directory
                .GetFiles(directory, Path.GetFileName(fullPath) + ".*")
                .Select(file => Path.GetRelativePath(ContentFolder.Root, file))
                .Order(StringComparer.Ordinal)
            : [];
    }
}
