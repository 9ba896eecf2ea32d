using System.Runtime.CompilerServices;
using Engine.Rendering;

namespace Engine;

/// <summary>Makes an asset from the content of its file; null when the file holds none of the type that is asked for.</summary>
public delegate Object? AssetLoader(string path, ReadOnlyMemory<byte> content, Type type);

/// <summary>
/// How files become assets, by the ends of their names. Every place that assets come from loads them through this, so a
/// new kind of file is added once.
/// </summary>
public static class AssetFormats
{
    static readonly Dictionary<string, AssetLoader> loaders = new(StringComparer.OrdinalIgnoreCase)
    {
        [".json"] = StoredFile.LoadAsset,
        [".txt"] = TextAsset.Load,
        [".py"] = TextAsset.Load,
        [".bytes"] = TextAsset.Load,
        [".shader"] = Shader.LoadAsset,
        [".compute"] = ComputeShader.LoadAsset,
        [".mesh"] = MeshFile.Load,
        [".texture"] = TextureFile.Load,
        [".png"] = TextureFile.LoadPicture,
        [".jpg"] = TextureFile.LoadPicture,
    };
    static readonly ConditionalWeakTable<Object, string> paths = [];

    /// <summary>Assets that are still being filled in, so that one may refer to itself or to one that refers to it.</summary>
    static readonly Dictionary<string, Object> unfinished = [];

    /// <summary>Says how files are loaded whose names end so, the dot included.</summary>
    public static void Add(string extension, AssetLoader loader) => loaders[extension] = loader;

    /// <summary>
    /// The asset in a file; null when it is none of the type, which may be any of its bases. Only texts can be had on other
    /// threads than the main one.
    /// </summary>
    public static Object? Load(string path, ReadOnlyMemory<byte> content, Type type)
    {
        if (type == typeof(TextAsset))
            return Name(TextAsset.Load(path, content, type)!, path);
        MainThread.Check();
        if (unfinished.TryGetValue(path, out var asset))
            return asset.As(type) is null ? null : asset;
        var loader = loaders.GetValueOrDefault(Path.GetExtension(path));
        try
        {
            asset = loader?.Invoke(path, content, type);
        }
        finally
        {
            unfinished.Remove(path);
        }
        return asset is null ? null : Name(asset, path);
    }

    /// <summary>The asset of a path has been made; it can be referred to while its fields are filled in.</summary>
    internal static void Made(string path, Object asset) => unfinished.TryAdd(path, asset);

    /// <summary>An asset that was made by code has been written to a file; other files can refer to it there.</summary>
    public static void Written(string path, Object asset) => paths.AddOrUpdate(asset, path);

    /// <summary>The path from which an asset was loaded; null for what was made by code.</summary>
    public static string? PathOf(Object asset) => paths.TryGetValue(asset, out var path) ? path : null;

    static Object Name(Object asset, string path)
    {
        if (asset.name == "")
            asset.name = Path.GetFileNameWithoutExtension(path);
        paths.Add(asset, path);
        return asset;
    }
}
