namespace Engine;

/// <summary>
/// Assets by their names, wherever they lie: those of the game in their bundles, what the client brings along for itself, and for
/// tests and tools the files of the content folder. One name always means the same asset, and that is one object for everybody.
/// </summary>
[ScriptApi]
public static class Resources
{
    static readonly ContentAssets contentFolder = new();
    static IAssetResolver[] resolvers = [contentFolder];
    static IAssetCatalogue? catalogue;

    /// <summary>
    /// Loose files of the content folder are no assets any more. The client has them packed, and what an earlier build has
    /// left there must not come before.
    /// </summary>
    [NoVAzaviz]
    public static void LeaveContentFolder() => RemoveResolver(contentFolder);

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

    /// <summary>Sets who knows the assets of the game; null for nobody.</summary>
    [NoVAzaviz]
    public static void UseCatalogue(IAssetCatalogue? known) => catalogue = known;

    /// <summary>
    /// The asset of a name such as "effects/fire.json"; null when there is none of that type, and while it is being downloaded, which
    /// nobody is kept waiting for. The end may be left out. For a component it is the one of the template there.
    /// </summary>
    public static Object? Load(string name, Type type) => LoadFirst(PathsOf(name), type);

    /// <inheritdoc cref="Load(string, Type)"/>
    public static T? Load<T>(string name)
        where T : Object => Load(name, typeof(T)) as T;

    /// <summary>The same by the whole path, which means nothing else.</summary>
    [NoVAzaviz]
    public static Object? LoadAt(string path, Type type) =>
        catalogue is not null && catalogue.TryLoad(path, type, out var asset) ? asset : FindOpen(path, type);

    /// <summary>The same at the first of some whole paths that has one. While that is being downloaded, those behind it do not count.</summary>
    [NoVAzaviz]
    public static Object? LoadFirst(IEnumerable<string> paths, Type type)
    {
        foreach (string path in paths)
            if (LoadAt(path, type) is { } asset)
                return asset;
            else if (IsComingAt(path))
                break;
        return null;
    }

    /// <summary>Whether the asset of a name, or something that it needs, has yet to be downloaded. Asking has it fetched.</summary>
    [NoVAzaviz]
    public static bool IsComing(string name) => PathsOf(name).Any(IsComingAt);

    /// <inheritdoc cref="IsComing"/>
    [NoVAzaviz]
    public static bool IsComingAt(string path) => catalogue?.IsComing(path) == true;

    /// <summary>The whole text of a text resource; null when there is none of that name.</summary>
    public static string? LoadText(string name) => Load<TextAsset>(name)?.text;

    /// <summary>Lets go of the assets that nobody refers to any more; their native memory is free with the next frame.</summary>
    public static void UnloadUnusedAssets()
    {
        GC.Collect();
        GC.WaitForPendingFinalizers();
    }

    /// <summary>The asset at a whole path in any place that is open, such as the one with what the client brings along.</summary>
    [NoVAzaviz]
    public static Object? FindOpen(string path, Type type)
    {
        foreach (IAssetResolver resolver in resolvers)
            if (resolver.Resolve(path, type) is { } asset)
                return asset.As(type);
        return null;
    }

    /// <summary>The same for what an asset refers to, which lies where the catalogue says, if that knows it.</summary>
    internal static Object? Find(string path, Type type) => catalogue?.Resolve(path, type) ?? FindOpen(path, type);

    static IEnumerable<string> PathsOf(string name) => catalogue?.PathsOf(name) ?? [name];

    internal static SceneFile? FindScene(string name)
    {
        foreach (IAssetResolver resolver in resolvers)
            if (resolver.FindScene(name) is { } file)
                return file;
        return null;
    }
}
