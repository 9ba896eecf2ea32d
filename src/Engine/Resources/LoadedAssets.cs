namespace Engine;

/// <summary>
/// A cache of the assets that a source has loaded. An asset remains in the cache as long as it is referenced, and all callers get
/// the same object. The text of a file and the asset that the file describes are separate assets.
/// </summary>
public sealed class LoadedAssets
{
    readonly Dictionary<(string Path, bool AsText), WeakReference<Object>> assets = [];

    /// <summary>Gets all assets that still exist.</summary>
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
    /// Returns the asset of a file. The file is only read if the asset is not cached. Returns null if the file contains no asset
    /// of the type. Text assets can be loaded on any thread.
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
