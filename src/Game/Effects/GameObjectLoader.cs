using Ambrix.AssetBundles;
using Engine;

namespace VoskEngine;

/// <summary>Is told what has been loaded, or null when that has failed.</summary>
public delegate void OnAssetFinishCallbackCS(object? result);

/// <summary>Whether somebody still wants what has been loaded.</summary>
public delegate bool CheckAssetFinishCallbck();

/// <summary>Loads templates of scene objects.</summary>
public static class GameObjectLoader
{
    /// <summary>Calls at once when the template is there already.</summary>
    /// <param name="func">Is told the <see cref="AssetOperationHandle"/>, and has to release it.</param>
    /// <param name="check">What nobody wants any more is given back, and nobody is told.</param>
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
