using System.Runtime.CompilerServices;
using Ambrix.AssetBundles;
using Engine;

namespace VoskPallad;

/// <summary>
/// Loads what elements and renderers show. An asset stays for as long as somebody refers to it, and goes with the last one who does.
/// </summary>
static class ShownAssets
{
    /// <summary>What each element waits for. It may have wished for something else before.</summary>
    static readonly ConditionalWeakTable<Engine.Object, object> wishes = [];

    /// <summary>
    /// Loads an asset in the background and hands it over, or null if there is none of the type. Of all wishes for one element the newest
    /// counts, whichever comes last.
    /// </summary>
    public static void Load<T>(Engine.Object element, string path, Action<T?> show)
        where T : Engine.Object
    {
        object wish = new();
        wishes.AddOrUpdate(element, wish);
        Load(path, () => element.Exists() && wishes.TryGetValue(element, out object? newest) && newest == wish, show);
    }

    /// <summary>The element has got something else to show.</summary>
    public static void Forget(Engine.Object element) => wishes.Remove(element);

    /// <summary>The same for one of several things that an object can have, if it is still wanted when it comes.</summary>
    public static void Load<T>(string path, Func<bool> isWanted, Action<T?> use)
        where T : Engine.Object
    {
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync(path, typeof(T));
        handle.Completed += _ =>
        {
            try
            {
                if (isWanted())
                    use(Take<T>(handle));
            }
            finally
            {
                handle.Release();
            }
        };
    }

    /// <summary>Loads an asset before the call returns.</summary>
    public static T? LoadNow<T>(string path)
        where T : Engine.Object
    {
        AssetOperationHandle handle = AssetSystem.LoadAssetSync(path, typeof(T));
        T? asset = Take<T>(handle);
        handle.Release();
        return asset;
    }

    static T? Take<T>(AssetOperationHandle handle)
        where T : Engine.Object
    {
        // Who is asked for an asset by its path keeps it for all who refer to it.
        if (handle.AssetObject is T asset && AssetFormats.PathOf(asset) is { } path)
            return (T?)Resources.LoadAt(path, typeof(T));
        return handle.AssetObject as T;
    }
}
