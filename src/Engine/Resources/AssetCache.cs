namespace Engine;

/// <summary>
/// A cache of the assets that a source has loaded. An asset remains in the cache as long as it is referenced, and all callers get
/// the same object. The text of a file and the asset that the file describes are separate assets.
/// </summary>
public sealed class AssetCache
{
    readonly Dictionary<(string Path, bool AsText), WeakReference<Object>> assets = [];

    /// <summary>Gets all assets that still exist.</summary>
    public List<Object> ExistingAssets
    {
        get
        {
            var result = new List<Object>();
            lock (assets)
                foreach (var reference in assets.Values)
                    if (reference.TryGetTarget(out var asset) && asset.Exists())
                        result.Add(asset);
            return result;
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
            if (assets.TryGetValue(key, out var reference) && reference.TryGetTarget(out var asset) && asset.Exists())
                return asset.As(type);
            if (AssetFormats.Load(path, read(path), type) is not { } loadedAsset)
                return null;
            assets[key] = new(loadedAsset);
            return loadedAsset.As(type);
        }
    }
}
