using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Creates assets from files according to their file name extensions. All sources of assets use this class, so a new file type
/// only needs to be added once.
/// </summary>
public static class AssetFormats
{
    static readonly Dictionary<string, IAssetFormat> formats = CreateFormatTable();
    static readonly ConditionalWeakTable<Object, string> paths = [];

    /// <summary>
    /// The assets that are currently being loaded. They allow circular references between assets. The value is null until the
    /// object of the asset has been created.
    /// </summary>
    static readonly Dictionary<string, Object?> loadingAssets = [];

    /// <summary>
    /// Creates the asset of a file. Returns null if the file name extension is unknown or the file contains no asset of the
    /// type. Text assets can be loaded on any thread, all others only on the main thread.
    /// </summary>
    public static Object? Load(string path, ReadOnlyMemory<byte> content, Type type)
    {
        if (type == typeof(TextAsset))
            return Register(TextAsset.Load(path, content, type)!, path);
        MainThread.Check();
        if (!loadingAssets.TryAdd(path, null))
        {
            Object incomplete =
                loadingAssets[path] ?? throw new StoredFormatException("the asset refers to itself while it is being loaded");
            return incomplete.As(type) is null ? null : incomplete;
        }
        var format = formats.GetValueOrDefault(Path.GetExtension(path));
        Object? asset;
        try
        {
            asset = format?.Load(path, content, type);
        }
        finally
        {
            loadingAssets.Remove(path);
        }
        return asset is null ? null : Register(asset, path);
    }

    /// <summary>
    /// Registers the object of an asset that is being loaded, so that other assets can refer to it before its fields are set.
    /// </summary>
    internal static void RegisterIncomplete(string path, Object asset)
    {
        if (loadingAssets[path] is not null)
            return;
        loadingAssets[path] = asset;
        SetNameFromPath(asset, path);
    }

    /// <summary>
    /// Registers the path of an asset that was created by code and saved to a file, so that other files can refer to it.
    /// </summary>
    public static void Written(string path, Object asset) => paths.AddOrUpdate(asset, path);

    /// <summary>
    /// Returns the path from which an asset was loaded or to which it was saved, or null if it was only created by code.
    /// </summary>
    public static string? GetPath(Object asset) => paths.TryGetValue(asset, out var path) ? path : null;

    static Dictionary<string, IAssetFormat> CreateFormatTable()
    {
        var result = new Dictionary<string, IAssetFormat>(StringComparer.OrdinalIgnoreCase);
        foreach (IAssetFormat format in Features.All<IAssetFormat>())
        foreach (string extension in format.Extensions)
            result.Add(extension, format);
        return result;
    }

    static Object Register(Object asset, string path)
    {
        SetNameFromPath(asset, path);
        paths.Add(asset, path);
        return asset;
    }

    static void SetNameFromPath(Object asset, string path)
    {
        if (asset.name == "")
            asset.name = Path.GetFileNameWithoutExtension(path);
    }
}
