using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Loads a scene from its bundle. The scene replaces the open scenes or is added to them.</summary>
public sealed class AssetSceneProvider : BundleAssetProvider
{
    LoadSceneMode mode;
    bool isSkipped;
    SceneLoadOperation? operation;

    public AssetSceneProvider(string scenePath, bool isAdditive, long requestId)
        : base(scenePath, assetType: null)
    {
        RequestId = requestId;
        mode = isAdditive ? LoadSceneMode.Additive : LoadSceneMode.Single;
        Bundles.SetSceneBundle();
    }

    /// <summary>Gets whether the scene was opened, but has been unloaded since or will be unloaded in the next frame.</summary>
    public bool IsClosed => operation?.Scene is { isLoaded: false } or { IsUnloading: true };

    internal bool ReplacesOthers => mode == LoadSceneMode.Single;

    /// <summary>
    /// Gets the position of the load in the order of all scene requests. A new request for the same scene can increase the
    /// number.
    /// </summary>
    internal long RequestId { get; private set; }

    /// <summary>
    /// Gets the value of <see cref="SceneManager.UnloadAllCount"/> at the last request before the scene started to open.
    /// </summary>
    internal int SceneChangeCount { get; private set; } = SceneManager.UnloadAllCount;

    /// <summary>Gets whether the scene may still open: a caller needs it, and no later scene has replaced all others.</summary>
    bool IsStillNeeded => RefCount > 0 && !AssetSystem.IsObsolete(this);

    internal bool IsDownloading => Bundles.Loaders.Any(loader => loader.IsDownloading);

    public override float Progress => operation?.progress ?? 0;

    public override int GetLoadingSceneMode() => (int)mode;

    public override void WaitForAsyncComplete() => throw CreateWaitException();

    internal static NotSupportedException CreateWaitException() => new("Pallad scene is not support WaitForAsyncComplete.");

    /// <summary>
    /// Tries to use this load for a new request for the same scene as well. Returns false if the scene must be loaded again.
    /// </summary>
    internal bool TryReuse(long requestId, bool isAdditive)
    {
        if (States < EAssetStates.Checking)
        {
            (RequestId, SceneChangeCount) = (requestId, SceneManager.UnloadAllCount);
            if (!isAdditive || RefCount == 0)
                mode = isAdditive ? LoadSceneMode.Additive : LoadSceneMode.Single;
            return true;
        }
        return IsDone ? TryReuseOpen(requestId, isAdditive) : TryReuseOpening(requestId, isAdditive);
    }

    bool TryReuseOpen(long requestId, bool isAdditive)
    {
        if (isSkipped || !isAdditive && SceneManager.sceneCount > 1)
            return false;
        if (!isAdditive)
            AssetSystem.RecordReplacement(requestId);
        return true;
    }

    /// <summary>
    /// Returns whether a scene that is being opened can serve a new request. Its mode and its position among the other scenes can
    /// no longer change.
    /// </summary>
    bool TryReuseOpening(long requestId, bool isAdditive)
    {
        bool hasOtherMode = isAdditive ? ReplacesOthers && RefCount == 0 : !ReplacesOthers;
        if (hasOtherMode || SceneChangeCount != SceneManager.UnloadAllCount || AssetSystem.WillBeReplacedAfter(RequestId))
            return false;
        if (!isAdditive)
            RequestId = requestId;
        return true;
    }

    private protected override void StartLoading(AssetBundle bundle)
    {
        if (!AssetSystem.CanOpenNow(this))
            return;
        if (!IsStillNeeded)
        {
            isSkipped = true;
            Finish(EAssetStates.Fail);
            return;
        }
        if (((IAssetResolver)bundle).FindScene(AssetName) is not { } scene)
        {
            Debug.LogError("Failed to load scene : " + AssetName);
            Finish(EAssetStates.Fail);
            return;
        }
        operation = SceneManager.LoadSceneAsync(scene, mode, () => IsStillNeeded);
        States = EAssetStates.Checking;
        // Do not wait for the next update: a script that releases the load before it is done must not see the scene open.
        operation.Completed += _ => CheckLoading();
    }

    private protected override void CheckLoading()
    {
        if (!operation!.isDone)
            return;
        isSkipped = operation.Scene is null;
        if (ReplacesOthers && !isSkipped)
            AssetSystem.RecordReplacement(RequestId);
        Finish(isSkipped ? EAssetStates.Fail : EAssetStates.Success);
    }
}
