using Ambrix.AssetBundles;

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

    /// <summary>Null when it could not be loaded.</summary>
    public Engine.Object? Asset => handle.IsOk ? handle.AssetObject : null;

    /// <summary>Calls at once when it is done already.</summary>
    public void WhenDone(Action<AssetOperationHandle> listener) =>
        handle.Completed += done =>
        {
            if (!isReleased)
                listener(done);
        };

    public void Release()
    {
        if (!isReleased)
            handle.Release();
        isReleased = true;
    }
}
