using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Loads a scene from its bundle. The scene replaces the open scenes or is added to them.</summary>
public sealed class AssetSceneProvider : BundledProvider
{
    LoadSceneMode mode;
    bool isPassedOver;
    SceneLoad? operation;

    public AssetSceneProvider(string scenePath, bool add, long turn)
        : base(scenePath, assetType: null)
    {
        Turn = turn;
        mode = add ? LoadSceneMode.Additive : LoadSceneMode.Single;
        Bundles.SetSceneBundle();
    }

    /// <summary>
    /// Gets whether the scene was open and has been unloaded since, for example because another one has replaced it, or will be
    /// unloaded in the next frame.
    /// </summary>
    public bool IsOver => operation?.Scene is { isLoaded: false } or { IsLeaving: true };

    internal bool ReplacesOthers => mode == LoadSceneMode.Single;

    /// <summary>Gets the number of the latest call that requested the scene.</summary>
    internal long Turn { get; private set; }

    /// <summary>Gets the value of <see cref="SceneManager.Endings"/> at the latest call that requested the scene.</summary>
    internal int Endings { get; private set; } = SceneManager.Endings;

    /// <summary>Gets whether the scene may still open: a caller needs it, and no later scene has replaced all others.</summary>
    bool IsWanted => RefCount > 0 && !AssetSystem.IsOvertaken(this);

    internal bool IsDownloading => Bundles.Loaders.Any(loader => loader.IsDownloading);

    public override float Progress => operation?.progress ?? 0;

    public override int GetLoadingSceneMode() => (int)mode;

    public override void WaitForAsyncComplete() => throw CannotWait();

    internal static NotSupportedException CannotWait() => new("Pallad scene is not support WaitForAsyncComplete.");

    /// <summary>
    /// Returns whether this load can also serve a new request for the scene. Otherwise the scene must be loaded again.
    /// </summary>
    internal bool TryServe(long turn, bool add)
    {
        if (States < EAssetStates.Checking)
        {
            (Turn, Endings) = (turn, SceneManager.Endings);
            if (!add || RefCount == 0)
                mode = add ? LoadSceneMode.Additive : LoadSceneMode.Single;
            return true;
        }
        return IsDone ? TryServeOpen(turn, add) : TryServeOpening(turn, add);
    }

    bool TryServeOpen(long turn, bool add)
    {
        if (isPassedOver || !add && SceneManager.sceneCount > 1)
            return false;
        if (!add)
            AssetSystem.NoteReplacement(turn);
        return true;
    }

    /// <summary>
    /// Returns whether a scene that is being opened can serve a new request. Its mode and its position among the other scenes can
    /// no longer change.
    /// </summary>
    bool TryServeOpening(long turn, bool add)
    {
        bool hasOtherMode = add ? ReplacesOthers && RefCount == 0 : !ReplacesOthers;
        if (hasOtherMode || Endings != SceneManager.Endings || AssetSystem.IsReplacedAfter(Turn))
            return false;
        if (!add)
            Turn = turn;
        return true;
    }

    private protected override void StartLoading(AssetBundle bundle)
    {
        if (!AssetSystem.IsItsTurn(this))
            return;
        if (!IsWanted)
        {
            isPassedOver = true;
            Finish(EAssetStates.Fail);
            return;
        }
        if (((IAssetResolver)bundle).FindScene(AssetName) is not { } scene)
        {
            Debug.LogError("Failed to load scene : " + AssetName);
            Finish(EAssetStates.Fail);
            return;
        }
        operation = SceneManager.LoadSceneAsync(scene, mode, () => IsWanted);
        States = EAssetStates.Checking;
        // Do not wait for the next update: a script that releases the load before it is done must not see the scene open.
        operation.Completed += _ => CheckLoading();
    }

    private protected override void CheckLoading()
    {
        if (!operation!.isDone)
            return;
        isPassedOver = operation.Scene is null;
        if (ReplacesOthers && !isPassedOver)
            AssetSystem.NoteReplacement(Turn);
        Finish(isPassedOver ? EAssetStates.Fail : EAssetStates.Success);
    }
}
