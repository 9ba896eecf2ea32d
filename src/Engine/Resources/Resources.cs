namespace Engine;

/// <summary>
/// Assets by their paths, wherever they lie: first in the folder that the client brings along, then in the places that
/// were added, in their order.
/// </summary>
public static class Resources
{
    static IAssetResolver[] places = [new ContentAssets()];

    public static void AddPlace(IAssetResolver place)
    {
        MainThread.Check();
        places = [.. places, place];
    }

    public static void RemovePlace(IAssetResolver place)
    {
        MainThread.Check();
        places = [.. places.Where(p => p != place)];
    }

    /// <summary>
    /// The asset at a path such as "effects/fire.json"; null when there is none of that type. For a component it is the
    /// one of the template there.
    /// </summary>
    public static Object? Load(string path, Type type)
    {
        foreach (var place in places)
            if (place.Resolve(path, type) is { } asset)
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
        foreach (var place in places)
            if (place.FindScene(name) is { } file)
                return file;
        return null;
    }
}
