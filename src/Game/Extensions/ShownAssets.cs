using System.Runtime.CompilerServices;
using Ambrix.AssetBundles;
using Engine;
using VoskEngine;

namespace VoskPallad;

/// <summary>
/// Loads what elements show. An asset stays for as long as somebody refers to it, and goes with the last one who does.
/// </summary>
static class ShownAssets
{
    /// <summary>What each element waits for.</summary>
    static readonly ConditionalWeakTable<Engine.Object, AssetLoad> wishes = [];

    /// <summary>
    /// Loads an asset in the background and hands it over, or null if there is none of the type. Of all wishes for one element the newest
    /// counts, whichever comes last.
    /// </summary>
    public static void Load<T>(Engine.Object element, string path, Action<T?> show)
        where T : Engine.Object
    {
        Forget(element);
        AssetLoad wish = new(path, typeof(T));
        wishes.Add(element, wish);
        wish.GiveTo<T>(
            element,
            asset =>
            {
                wishes.Remove(element);
                show(asset);
            }
        );
    }

    /// <summary>The element has got something else to show.</summary>
    public static void Forget(Engine.Object element)
    {
        if (wishes.Remove(element, out AssetLoad? wish))
            wish.Release();
    }

    /// <summary>Loads an asset before the call returns.</summary>
    public static T? LoadNow<T>(string path)
        where T : Engine.Object
    {
        AssetOperationHandle handle = AssetSystem.LoadAssetSync(path, typeof(T));
        var asset = handle.Keep() as T;
        handle.Release();
        return asset;
    }
}
