namespace Engine;

/// <summary>
/// Loads assets by name. They come from the bundles of the game and from the client's own content; tests and tools use the
/// files in the content folder. Loading a name repeatedly returns the same object as long as it is referenced.
/// </summary>
[ScriptApi]
public static class Resources
{
    static readonly ContentAssets contentAssets = new();
    static IAssetResolver[] resolvers = [contentAssets];
    static IAssetCatalog? catalog;

    /// <summary>
    /// Stops loading assets from single files in the content folder. The client uses packed content, and files of an earlier
    /// build must not take precedence.
    /// </summary>
    [NoVAzaviz]
    public static void DisableContentFolder() => RemoveResolver(contentAssets);

    [NoVAzaviz]
    public static void AddResolver(IAssetResolver resolver)
    {
        MainThread.Check();
        resolvers = [.. resolvers, resolver];
    }

    [NoVAzaviz]
    public static void RemoveResolver(IAssetResolver resolver)
    {
        MainThread.Check();
        resolvers = [.. resolvers.Where(r => r != resolver)];
    }

    /// <summary>Sets the catalog of the game's assets, or null for none.</summary>
    [NoVAzaviz]
    public static void SetCatalog(IAssetCatalog? newCatalog) => catalog = newCatalog;

    /// <summary>
    /// Returns the asset with a name such as "effects/fire.json", or null if there is no asset of the type. The call does not
    /// wait for downloads: it returns null while the asset is being downloaded. The file name extension can be omitted. If the
    /// type is a component, the result is the component of the template with that name.
    /// </summary>
    public static Object? Load(string name, Type type) => LoadFirst(GetPaths(name), type);

    /// <inheritdoc cref="Load(string, Type)"/>
    public static T? Load<T>(string name)
        where T : Object => Load(name, typeof(T)) as T;

    /// <summary>Returns the asset at a full path, or null if there is none or it is still being downloaded.</summary>
    [NoVAzaviz]
    public static Object? LoadAt(string path, Type type) =>
        catalog is not null && catalog.TryLoad(path, type, out var asset) ? asset : FindOpen(path, type);

    /// <summary>
    /// Returns the first asset that exists at one of several full paths. If an asset is still being downloaded, the result is
    /// null and the paths after it are ignored.
    /// </summary>
    [NoVAzaviz]
    public static Object? LoadFirst(IEnumerable<string> paths, Type type)
    {
        foreach (string path in paths)
            if (LoadAt(path, type) is { } asset)
                return asset;
            else if (IsDownloadingAt(path))
                break;
        return null;
    }

    /// <summary>
    /// Returns whether the asset with a name, or an asset that it depends on, must still be downloaded. The call also starts the
    /// download.
    /// </summary>
    [NoVAzaviz]
    public static bool IsDownloading(string name) => GetPaths(name).Any(IsDownloadingAt);

    /// <summary>
    /// Returns whether the asset at a full path, or an asset that it depends on, must still be downloaded. The call also starts
    /// the download.
    /// </summary>
    [NoVAzaviz]
    public static bool IsDownloadingAt(string path) => catalog?.IsDownloading(path) == true;

    /// <summary>Returns the text of a text asset, or null if there is none with the name.</summary>
    public static string? LoadText(string name) => Load<TextAsset>(name)?.text;

    /// <summary>Releases the assets that are no longer referenced. Their native memory is freed in the next frame.</summary>
    public static void UnloadUnusedAssets()
    {
        GC.Collect();
        GC.WaitForPendingFinalizers();
    }

    /// <summary>
    /// Returns the asset at a full path from the registered resolvers, such as open bundles, without using the catalog.
    /// </summary>
    [NoVAzaviz]
    public static Object? FindOpen(string path, Type type)
    {
        foreach (IAssetResolver resolver in resolvers)
            if (resolver.Resolve(path, type) is { } asset)
                return asset.As(type);
        return null;
    }

    /// <summary>Returns an asset that another asset refers to. The catalog is searched first, then the resolvers.</summary>
    internal static Object? Find(string path, Type type) => catalog?.Resolve(path, type) ?? FindOpen(path, type);

    static IEnumerable<string> GetPaths(string name) => catalog?.GetPaths(name) ?? [name];

    internal static SceneFile? FindScene(string name)
    {
        foreach (IAssetResolver resolver in resolvers)
            if (resolver.FindScene(name) is { } file)
                return file;
        return null;
    }
}
