namespace Engine;

/// <summary>
/// Assets by their paths, wherever they lie: in open bundles, and for tests and tools in the content folder too. Places are
/// asked in the order in which they were added.
/// </summary>
[ScriptApi]
public static class Resources
{
    static readonly ContentAssets contentFolder = new();
    static IAssetResolver[] resolvers = [contentFolder];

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

    /// <summary>
    /// The asset at a path such as "effects/fire.json"; null when there is none of that type. For a component it is the
    /// one of the template there.
    /// </summary>
    public static Object? Load(string path, Type type)
    {
        foreach (var resolver in resolvers)
            if (resolver.Resolve(path, type) is { } asset)
                return asset.As(type);
        return null;
    }

    /// <inheritdoc cref="Load(string, Type)"/>
    public static T? Load<T>(string path)
        where T : Object => Load(path, typeof(T)) as T;

    /// <summary>The whole text of a text resource; null when there is none of that name.</summary>
    public static string? LoadText(string name) => Load<TextAsset>(name)?.text;

    /// <summary>Lets go of the assets that nobody refers to any more; their native memory is free with the next frame.</summary>
    public static void UnloadUnusedAssets()
    {
        GC.Collect();
        GC.WaitForPendingFinalizers();
    }

    internal static SceneFile? FindScene(string name)
    {
        foreach (var resolver in resolvers)
            if (resolver.FindScene(name) is { } file)
                return file;
        return null;
    }
}
