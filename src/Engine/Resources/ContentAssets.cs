namespace Engine;

/// <summary>
/// The assets in the folder that the client brings along. An asset lives as long as somebody refers to it; until then
/// everybody gets the same one. The end of a file's name may be left out.
/// </summary>
sealed class ContentAssets : IAssetResolver
{
    readonly Dictionary<(string Path, bool AsText), WeakReference<Object>> loaded = [];

    public Object? Resolve(string path, Type type)
    {
        foreach (string file in FilesAt(path))
        {
            var key = (file, type == typeof(TextAsset));
            if (loaded.TryGetValue(key, out var known) && known.TryGetTarget(out var asset) && asset.Exists())
            {
                if (asset.As(type) is not null)
                    return asset;
            }
            else if (AssetFormats.Load(file, ContentFolder.ReadBytes(file), type) is { } found)
            {
                loaded[key] = new(found);
                return found;
            }
        }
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
