using Engine;
using Engine.Events;
using Object = Engine.Object;

namespace Ambrix.AssetBundles;

[ScriptApi]
public enum EAssetStates
{
    None = 0,
    CheckBundle = 1,
    Loading = 2,
    Checking = 3,
    Success = 4,
    Fail = 5,
}

/// <summary>
/// The asset system's record of a load: its state, its result and the number of its users. The state only moves forward. Main
/// thread only.
/// </summary>
[ScriptApi]
public abstract class AssetProviderBase
{
    protected AssetProviderBase(string assetPath, Type? assetType)
    {
        AssetPath = assetPath;
        AssetName = Path.GetFileNameWithoutExtension(assetPath);
        AssetType = assetType;
        Handle = new(this);
    }

    public string AssetPath { get; }

    /// <summary>Gets the name of the file without folder and extension.</summary>
    public string AssetName { get; }

    /// <summary>Gets the requested type, or null for a scene.</summary>
    public Type? AssetType { get; }
    public AssetOperationHandle Handle { get; }
    public Action<AssetOperationHandle>? Callback { get; set; }
    public Object? AssetObject { get; protected set; }
    public Object[]? AllAssets { get; protected set; }
    public EAssetStates States { get; protected set; }

    /// <summary>Gets the number of loads that were not released yet.</summary>
    public int RefCount { get; private set; }
    public bool IsDestroyed { get; private set; }
    public bool DontDestroyOnLoad { get; set; }

    public bool IsDone => States is EAssetStates.Success or EAssetStates.Fail;

    public virtual float Progress => 0;

    protected bool IsWaitForAsyncComplete { get; private set; }

    public virtual int GetLoadingSceneMode() => -1;

    /// <summary>Continues the load as far as possible without waiting.</summary>
    public abstract void Update();

    /// <summary>Adds the references to the bundles again after the reference counts were reset.</summary>
    public abstract void ReGroupRef();

    /// <inheritdoc cref="AssetOperationHandle.KeepAsset"/>
    internal virtual Object? KeepAsset() => AssetObject;

    public void Reference() => RefCount++;

    public void Release()
    {
        if (RefCount < 1)
            Debug.Log("Asset provider reference count is already zero. There may be resource leaks !");
        else
            RefCount--;
    }

    public bool CanDestroy() => IsDone && RefCount < 1;

    public virtual void Destory()
    {
        IsDestroyed = true;
        Callback = null;
        // Remove the assets, so that a handle that is still referenced does not keep them in memory.
        (AssetObject, AllAssets) = (null, null);
    }

    public virtual void WaitForAsyncComplete()
    {
        IsWaitForAsyncComplete = true;
        try
        {
            Update();
        }
        finally
        {
            // A load that could not be completed immediately continues normally.
            IsWaitForAsyncComplete = false;
        }
        if (!IsDone)
            throw new InvalidOperationException("Should never get here.");
    }

    /// <summary>Completes the load and invokes the callbacks once.</summary>
    protected void Finish(EAssetStates state)
    {
        States = state;
        var callback = Callback;
        Callback = null;
        Listeners.Call(callback, Handle);
    }
}
