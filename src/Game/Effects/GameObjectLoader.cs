using Ambrix.AssetBundles;
using Engine;

namespace VoskEngine;

/// <summary>A callback that receives a loaded asset, or null if loading has failed.</summary>
public delegate void OnAssetFinishCallbackCS(object? result);

/// <summary>A callback that returns whether a loaded asset is still needed.</summary>
public delegate bool CheckAssetFinishCallbck();

/// <summary>Loads the templates of scene objects.</summary>
public static class GameObjectLoader
{
    /// <summary>Loads a template. If the template is already loaded, the callback is called immediately.</summary>
    /// <param name="func">
    /// Receives the <see cref="AssetOperationHandle"/>, which it must release, or null if loading has failed.
    /// </param>
    /// <param name="check">
    /// Called after loading. If it returns false, the asset is released and <paramref name="func"/> is not called.
    /// </param>
    public static void LoadCS(string url, OnAssetFinishCallbackCS func, CheckAssetFinishCallbck? check) =>
        AssetSystem.LoadAssetAsync(url, typeof(SceneObject)).Completed += op =>
        {
            if (check is not null && !check())
                op.Release();
            else if (op.AssetObject is null)
            {
                op.Release();
                func(null);
            }
            else
                func(op);
        };
}
