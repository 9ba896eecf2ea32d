using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Creates assets from files according to their file name extensions. All sources of assets use this class, so a new file type
/// only needs to be added once.
/// </summary>
public static class AssetFormats
{
    static readonly Dictionary<string, IAssetFormat> formats = Find();
    static readonly ConditionalWeakTable<Object, string> paths = [];

    /// <summary>
    /// The assets that are currently being loaded. They allow circular references between assets. The value is null until the
    /// object of the asset has been created.
    /// </summary>
    static readonly Dictionary<string, Object?> unfinished = [];

    /// <summary>
    /// Creates the asset of a file. Returns null if the asset does not have the type or one derived from it. Text assets can be
    /// loaded on any thread, all others only on the main thread.
    /// </summary>
    public static Object? Load(string path, ReadOnlyMemory<byte> content, Type type)
    {
        if (type == typeof(TextAsset))
            return Name(TextAsset.Load(path, content, type)!, path);
        MainThread.Check();
        if (!unfinished.TryAdd(path, null))
        {
            Object made =
                unfinished[path] ?? throw new StoredFormException("the asset refers to itself while it is being loaded");
            return made.As(type) is null ? null : made;
        }
        var format = formats.GetValueOrDefault(Path.GetExtension(path));
        Object? asset;
        try
        {
            asset = format?.Load(path, content, type);
        }
        finally
        {
            unfinished.Remove(path);
        }
        return asset is null ? null : Name(asset, path);
    }

    /// <summary>
    /// Registers the object of an asset that is being loaded, so that other assets can refer to it before its fields are set.
    /// </summary>
    internal static void Made(string path, Object asset)
    {
        if (unfinished[path] is not null)
            return;
        unfinished[path] = asset;
        NameByFile(asset, path);
    }

    /// <summary>
    /// Registers the path of an asset that was created by code and saved to a file, so that other files can refer to it.
    /// </summary>
    public static void Written(string path, Object asset) => paths.AddOrUpdate(asset, path);

    /// <summary>Returns the path from which an asset was loaded, or null if it was created by code.</summary>
    public static string? PathOf(Object asset) => paths.TryGetValue(asset, out var path) ? path : null;

    static Dictionary<string, IAssetFormat> Find()
    {
        var found = new Dictionary<string, IAssetFormat>(StringComparer.OrdinalIgnoreCase);
        foreach (IAssetFormat format in Features.All<IAssetFormat>())
        foreach (string extension in format.Extensions)
            found.Add(extension, format);
        return found;
    }

    static Object Name(Object asset, string path)
    {
        NameByFile(asset, path);
        paths.Add(asset, path);
        return asset;
    }

    static void NameByFile(Object asset, string path)
    {
        if (asset.name == "")
            asset.name = Path.GetFileNameWithoutExtension(path);
    }
}
