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
        LoadOne<T>(
            path,
            asset =>
            {
                if (element.Exists() && wishes.TryGetValue(element, out object? newest) && newest == wish)
                    show(asset);
            }
        );
    }

    /// <summary>The element has got something else to show.</summary>
    public static void Forget(Engine.Object element) => wishes.Remove(element);

    /// <summary>The same without regard to other wishes.</summary>
    public static void LoadOne<T>(string path, Action<T?> use)
        where T : Engine.Object
    {
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync(path, typeof(T));
        handle.Completed += _ =>
        {
            try
            {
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
