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
/// The asset system's record of one load: who needs it, how far it is, what came of it. States only move forward. Main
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

    /// <summary>The file's name without folder and ending.</summary>
    public string AssetName { get; }

    /// <summary>The wanted type; null for scenes.</summary>
    public Type? AssetType { get; }
    public AssetOperationHandle Handle { get; }
    public Action<AssetOperationHandle>? Callback { get; set; }
    public Object? AssetObject { get; protected set; }
    public Object[]? AllAssets { get; protected set; }
    public EAssetStates States { get; protected set; }

    /// <summary>How many loads were not given back yet.</summary>
    public int RefCount { get; private set; }
    public bool IsDestroyed { get; private set; }
    public bool DontDestroyOnLoad { get; set; }

    public bool IsDone => States is EAssetStates.Success or EAssetStates.Fail;

    public virtual float Progress => 0;

    protected bool IsWaitForAsyncComplete { get; private set; }

    public virtual int GetLoadingSceneMode() => -1;

    /// <summary>Moves the load on as far as it gets without waiting.</summary>
    public abstract void Update();

    /// <summary>Counts the provider once more among those that need its bundles.</summary>
    public abstract void ReGroupRef();

    /// <inheritdoc cref="AssetOperationHandle.Keep"/>
    internal virtual Object? Keep() => AssetObject;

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
        // Whoever still has the handle does not use the asset any more.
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
            // A load that could not be finished at once goes on as any other.
            IsWaitForAsyncComplete = false;
        }
        if (!IsDone)
            throw new InvalidOperationException("Should never get here.");
    }

    /// <summary>Ends the load and tells who waits for it, once.</summary>
    protected void Finish(EAssetStates state)
    {
        States = state;
        var callback = Callback;
        Callback = null;
        Listeners.Call(callback, Handle);
    }
}
