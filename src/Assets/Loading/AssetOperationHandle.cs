using System.Collections;
using Engine;
using ScriptHost;
using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>
/// What a load answers: its state, its result, and a routine's way to wait for it. All loads of one asset share a handle,
/// and each of them must be released. After the last release the handle soon is invalid for good.
/// </summary>
[ScriptApi]
public sealed class AssetOperationHandle : IEnumerator
{
    readonly AssetProviderBase provider;

    /// <summary>Free for whoever loads.</summary>
    public double startTime;

    internal AssetOperationHandle(AssetProviderBase provider) => this.provider = provider;

    /// <summary>Runs when the load is done, at once for who comes later.</summary>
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

    /// <summary>From 0 to 1.</summary>
    public float Progress => IsValid ? provider.Progress : 0;

    /// <summary>How a scene is loaded: 0 in place of the others, 1 beside them; -1 for an asset.</summary>
    public int SceneMode => provider.GetLoadingSceneMode();

    /// <summary>Keeps the asset when all others are unloaded.</summary>
    public bool DontDestroyOnLoad
    {
        get => provider.DontDestroyOnLoad;
        set => provider.DontDestroyOnLoad = value;
    }

    /// <summary>The asset; null until it is loaded, and when it could not be.</summary>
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

    /// <summary>The assets of a load of all of a type.</summary>
    public Object[]? AllAssets => IsValid ? provider.AllAssets : null;

    public object? Current => AssetObject;

    /// <summary>The asset, which stays from now on for as long as somebody refers to it, whoever gives back his load.</summary>
    [NoVAzaviz]
    public Object? Keep() => IsValid ? provider.Keep() : AssetObject;

    /// <summary>Gives back one load.</summary>
    public void Release()
    {
        if (HotFix.Replaces(832, this))
            return;
        if (IsValid)
            provider.Release();
    }

    /// <summary>Finishes the load before the call returns.</summary>
    public void WaitForAsyncComplete()
    {
        if (HotFix.Replaces(833, this))
            return;
        if (IsValid)
            provider.WaitForAsyncComplete();
    }

    /// <summary>True until the load is done, or nobody needs it any more.</summary>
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
