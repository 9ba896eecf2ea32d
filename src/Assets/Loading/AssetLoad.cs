using Ambrix.AssetBundles;
using Engine;
using Object = Engine.Object;

namespace VoskEngine;

/// <summary>
/// A load of an asset for a single user. Releasing it does not affect other loads of the same asset, and releasing it again has
/// no effect. Its listeners are not called after the release. Until then, the asset stays available, even if all other assets
/// are unloaded.
/// </summary>
public sealed class AssetLoad
{
    readonly AssetOperationHandle handle;
    bool isReleased;

    public AssetLoad(string path, Type type)
    {
        handle = AssetSystem.LoadAssetAsync(path, type);
        OnCompleted(completedHandle => (IsDone, Asset) = (true, completedHandle.KeepAsset()));
    }

    public bool IsDone { get; private set; }

    /// <summary>
    /// Gets the asset. Returns null until the load is done, if it has failed, and after the release. The asset stays available
    /// while it is in use.
    /// </summary>
    public Object? Asset { get; private set; }

    /// <summary>Calls a listener when the load is done, or immediately if it is already done.</summary>
    public void OnCompleted(Action<AssetOperationHandle> listener)
    {
        if (IsDone)
            Notify(handle);
        else
            handle.Completed += Notify;

        void Notify(AssetOperationHandle completedHandle)
        {
            if (!isReleased)
                listener(completedHandle);
        }
    }

    /// <summary>
    /// Passes the asset to a callback when it is loaded, and then releases the load. The callback receives null if there is no
    /// asset of the type. It is not called if <paramref name="owner"/> was destroyed or the load was released in the meantime.
    /// </summary>
    public void PassTo<T>(Object owner, Action<T?> callback)
        where T : Object =>
        OnCompleted(_ =>
        {
            try
            {
                if (owner.Exists())
                    callback(Asset as T);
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
