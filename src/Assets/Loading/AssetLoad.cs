using Ambrix.AssetBundles;
using Engine;
using Object = Engine.Object;

namespace VoskEngine;

/// <summary>
/// Somebody's own load of an asset. All loads of one asset share a handle; this one is given back once, and who has given it back
/// does not hear of its end any more.
/// </summary>
public sealed class AssetLoad(string path, Type type)
{
    readonly AssetOperationHandle handle = AssetSystem.LoadAssetAsync(path, type);
    bool isReleased;

    public bool IsDone => handle.IsDone;

    /// <summary>The asset, which stays for as long as somebody refers to it; null when it could not be loaded.</summary>
    public Object? Asset => handle.IsOk ? handle.Keep() : null;

    /// <summary>Calls at once when it is done already.</summary>
    public void WhenDone(Action<AssetOperationHandle> listener) =>
        handle.Completed += done =>
        {
            if (!isReleased)
                listener(done);
        };

    /// <summary>
    /// Gives the load back when it is done. The asset is handed over, and stays for as long as somebody refers to it; null if there is none
    /// of the type. Nobody is called when the user is gone by then.
    /// </summary>
    public void GiveTo<T>(Object user, Action<T?> use)
        where T : Object =>
        WhenDone(done =>
        {
            try
            {
                if (user.Exists())
                    use(done.Keep() as T);
            }
            finally
            {
                Release();
            }
        });

    public void Release()
    {
        if (!isReleased)
            handle.Release();
        isReleased = true;
    }
}
