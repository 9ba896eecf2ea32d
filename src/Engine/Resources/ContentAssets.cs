namespace Engine;

/// <summary>Loads unpacked assets from the content folder. The file name extension can be omitted.</summary>
sealed class ContentAssets : IAssetResolver
{
    readonly LoadedAssets loaded = new();

    public Object? Resolve(string path, Type type)
    {
        foreach (string file in FilesAt(path))
            if (loaded.Get(file, type, name => ContentFolder.ReadBytes(name)) is { } asset)
                return asset;
        return null;
    }

    public SceneFile? FindScene(string name)
    {
        string? path = Array.Find(ContentFolder.List("", name + ".json"), SceneFile.IsScene);
        return path is null ? null : new(path, ContentFolder.ReadBytes(path));
    }

    static IEnumerable<string> FilesAt(string path)
    {
        string full = ContentFolder.PathOf(path);
        if (File.Exists(full))
            return [path];
        string folder = Path.GetDirectoryName(full)!;
        return Directory.Exists(folder)
            ? Directory
                .GetFiles(folder, Path.GetFileName(full) + ".*")
                .Select(file => Path.GetRelativePath(ContentFolder.Root, file))
                .Order(StringComparer.Ordinal)
            : [];
    }
}
