using Ambrix.AssetBundles;
using Engine;
using Object = Engine.Object;

namespace VoskEngine;

/// <summary>
/// Somebody's own load of an asset. All loads of one asset share a handle; this one is given back once, and who has given it back
/// does not hear of its end any more. Until then he has the asset, also when all others are unloaded.
/// </summary>
public sealed class AssetLoad
{
    readonly AssetOperationHandle handle;
    bool isReleased;

    public AssetLoad(string path, Type type)
    {
        handle = AssetSystem.LoadAssetAsync(path, type);
        WhenDone(done => (IsDone, Asset) = (true, done.Keep()));
    }

    public bool IsDone { get; private set; }

    /// <summary>Null when it could not be loaded. It stays for as long as somebody refers to it.</summary>
    public Object? Asset { get; private set; }

    /// <summary>Calls at once when it is done already.</summary>
    public void WhenDone(Action<AssetOperationHandle> listener)
    {
        if (IsDone)
            Tell(handle);
        else
            handle.Completed += Tell;

        void Tell(AssetOperationHandle done)
        {
            if (!isReleased)
                listener(done);
        }
    }

    /// <summary>
    /// Gives the load back when it is done. The asset is handed over; null if there is none of the type. Nobody is called when the user is
    /// gone by then.
    /// </summary>
    public void GiveTo<T>(Object user, Action<T?> use)
        where T : Object =>
        WhenDone(_ =>
        {
            try
            {
                if (user.Exists())
                    use(Asset as T);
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
        (isReleased, Asset) = (true, null);
    }
}
