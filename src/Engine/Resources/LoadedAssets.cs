namespace Engine;

/// <summary>
/// The assets that one place has given out. They live as long as somebody refers to them; until then everybody gets the
/// same one. A file taken as a text is another asset than what it stands for.
/// </summary>
public sealed class LoadedAssets
{
    readonly Dictionary<(string Path, bool AsText), WeakReference<Object>> assets = [];

    /// <summary>All that are still there.</summary>
    public List<Object> Alive
    {
        get
        {
            var alive = new List<Object>();
            lock (assets)
                foreach (var known in assets.Values)
                    if (known.TryGetTarget(out var asset) && asset.Exists())
                        alive.Add(asset);
            return alive;
        }
    }

    /// <summary>
    /// The asset of a file, which is read only when it is not there yet; null when the file holds none of that type. Texts
    /// can be had on every thread.
    /// </summary>
    public Object? Get(string path, Type type, Func<string, ReadOnlyMemory<byte>> read)
    {
        var key = (path, type == typeof(TextAsset));
        lock (assets)
        {
            if (assets.TryGetValue(key, out var known) && known.TryGetTarget(out var asset) && asset.Exists())
                return asset.As(type);
            if (AssetFormats.Load(path, read(path), type) is not { } loaded)
                return null;
            assets[key] = new(loaded);
            return loaded.As(type);
        }
    }
}
