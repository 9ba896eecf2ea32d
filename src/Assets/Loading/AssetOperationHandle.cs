using System.Collections;
using Engine;
using ScriptHost;
using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>
/// The handle of a load, with its state and result. A routine can wait for the load by yielding the handle. All loads of an asset
/// share a handle, and each load must be released. Soon after the last release, the handle becomes invalid.
/// </summary>
[ScriptApi]
public sealed class AssetOperationHandle : IEnumerator
{
    readonly AssetProviderBase provider;

    /// <summary>Not used by the asset system. Scripts can store a value here.</summary>
    public double startTime;

    internal AssetOperationHandle(AssetProviderBase provider) => this.provider = provider;

    /// <summary>Raised when the load is done. Listeners that are added later are called immediately.</summary>
    public event Action<AssetOperationHandle>? Completed
    {
        add
        {
            CheckValid();
            if (provider.IsDone)
                value?.Invoke(this);
            else
                provider.Callback += value;
        }
        remove
        {
            CheckValid();
            provider.Callback -= value;
        }
    }

    public bool IsValid => !provider.IsDestroyed;

    public EAssetStates States => IsValid ? provider.States : EAssetStates.None;

    public bool IsDone => IsValid && provider.IsDone;

    public bool IsOk => IsDone && States == EAssetStates.Success;

    /// <summary>
    /// Gets the progress: 0 while the load is running, 1 for a loaded scene. A loaded asset can also return 0, so check
    /// <see cref="IsDone"/> instead.
    /// </summary>
    public float Progress => IsValid ? provider.Progress : 0;

    /// <summary>
    /// Gets how a scene is loaded: 0 if it replaces the open scenes, 1 if it is added to them. Returns -1 for an asset.
    /// </summary>
    public int SceneMode => provider.GetLoadingSceneMode();

    /// <summary>Gets or sets whether <see cref="AssetSystem.ForceUnloadAllAssets"/> keeps the load.</summary>
    public bool DontDestroyOnLoad
    {
        get => provider.DontDestroyOnLoad;
        set => provider.DontDestroyOnLoad = value;
    }

    /// <summary>
    /// Gets the asset. Returns null if it is not loaded yet, if it could not be loaded, or if the handle is invalid.
    /// </summary>
    public Object? AssetObject
    {
        get
        {
            if (IsValid)
                return provider.AssetObject;
            Debug.LogError($"资源加载异常，已经失效 {provider.AssetPath}, {provider.RefCount}");
            return null;
        }
    }

    /// <summary>Gets the loaded assets if all assets of a type were requested, otherwise null.</summary>
    public Object[]? AllAssets => IsValid ? provider.AllAssets : null;

    public object? Current => AssetObject;

    /// <summary>Returns the asset and keeps it available while it is in use, even after all loads were released.</summary>
    [NoVAzaviz]
    public Object? KeepAsset() => IsValid ? provider.KeepAsset() : AssetObject;

    /// <summary>Releases one load of the asset.</summary>
    public void Release()
    {
        if (HotFix.Replaces(832, this))
            return;
        if (IsValid)
            provider.Release();
    }

    /// <summary>Completes the load before the method returns. Throws an exception for a scene.</summary>
    public void WaitForAsyncComplete()
    {
        if (HotFix.Replaces(833, this))
            return;
        if (IsValid)
            provider.WaitForAsyncComplete();
    }

    /// <summary>Returns true until the load is done or the handle is invalid.</summary>
    public bool MoveNext()
    {
        if (HotFix.Replaces(834, out bool result, this))
            return result;
        return IsValid && !IsDone;
    }

    public void Reset()
    {
        if (HotFix.Replaces(835, this))
            return;
    }

    void CheckValid()
    {
        if (!IsValid)
            throw new InvalidOperationException("AssetOperationHandle is invalid");
    }
}
