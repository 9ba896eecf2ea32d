using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Loads a scene out of its bundle, in place of the open scenes or beside them.</summary>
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

    /// <summary>The scene was there and has been unloaded since, as when another one has replaced it, or goes with the next frame.</summary>
    public bool IsOver => operation?.Scene is { isLoaded: false } or { IsLeaving: true };

    internal bool ReplacesOthers => mode == LoadSceneMode.Single;

    /// <summary>The number of the latest call that asked for the scene.</summary>
    internal long Turn { get; private set; }

    /// <summary>The value of <see cref="SceneManager.Endings"/> at that call.</summary>
    internal int Endings { get; private set; } = SceneManager.Endings;

    /// <summary>Whether the scene may still open: a caller needs it, and no later scene has replaced all others.</summary>
    bool IsWanted => RefCount > 0 && !AssetSystem.IsOvertaken(this);

    internal bool IsDownloading => Bundles.Loaders.Any(loader => loader.IsDownloading);

    public override float Progress => operation?.progress ?? 0;

    public override int GetLoadingSceneMode() => (int)mode;

    public override void WaitForAsyncComplete() => throw CannotWait();

    internal static NotSupportedException CannotWait() => new("Pallad scene is not support WaitForAsyncComplete.");

    /// <summary>Whether this load also serves somebody who asks for the scene now. Otherwise it has to be loaded anew.</summary>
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

    /// <summary>The mode of a scene that is being opened is fixed, and so is its position among the others.</summary>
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
        // Without waiting for the next update: a script that releases the load before it is done must not see the scene open.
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
