namespace Engine;

/// <summary>The assets in the folder that the client brings along. The end of a file's name may be left out.</summary>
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
        foreach (string file in ContentFolder.List("scenes", "*.json"))
            if (Path.GetFileNameWithoutExtension(file) == name)
                return new(file, ContentFolder.ReadBytes(file));
        return null;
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
