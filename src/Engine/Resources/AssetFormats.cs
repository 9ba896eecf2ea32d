using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// How files become assets, by the ends of their names. Every place that assets come from loads them through this, so a
/// new kind of file is added once.
/// </summary>
public static class AssetFormats
{
    static readonly Dictionary<string, IAssetFormat> formats = Find();
    static readonly ConditionalWeakTable<Object, string> paths = [];

    /// <summary>
    /// Assets that are still being filled in, so that one may refer to itself or to one that refers to it; null for those that are not
    /// even made yet.
    /// </summary>
    static readonly Dictionary<string, Object?> unfinished = [];

    /// <summary>
    /// The asset in a file; null when it is none of the type, which may be any of its bases. Only texts can be had on other
    /// threads than the main one.
    /// </summary>
    public static Object? Load(string path, ReadOnlyMemory<byte> content, Type type)
    {
        if (type == typeof(TextAsset))
            return Name(TextAsset.Load(path, content, type)!, path);
        MainThread.Check();
        if (!unfinished.TryAdd(path, null))
        {
            Object made = unfinished[path] ?? throw new StoredFormException("it needs itself");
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

    /// <summary>The asset of a path has been made; it can be referred to while its fields are filled in.</summary>
    internal static void Made(string path, Object asset)
    {
        if (unfinished[path] is not null)
            return;
        unfinished[path] = asset;
        NameByFile(asset, path);
    }

    /// <summary>An asset that was made by code has been written to a file; other files can refer to it there.</summary>
    public static void Written(string path, Object asset) => paths.AddOrUpdate(asset, path);

    /// <summary>The path from which an asset was loaded; null for what was made by code.</summary>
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
