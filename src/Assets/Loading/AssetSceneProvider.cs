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

    /// <summary>When somebody last asked for it, by the number of his call.</summary>
    internal long Turn { get; private set; }

    /// <summary>How often all scenes had been unloaded at once by then.</summary>
    internal int Endings { get; private set; } = SceneManager.Endings;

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
        bool isAlone = IsDone ? SceneManager.sceneCount == 1 : ReplacesOthers;
        if (isPassedOver || !IsDone && Endings != SceneManager.Endings || !add && !isAlone)
            return false;
        if (!add)
            AssetSystem.NoteReplacement(turn);
        return true;
    }

    private protected override void StartLoading(AssetBundle bundle)
    {
        if (!AssetSystem.IsItsTurn(this))
            return;
        if (RefCount == 0 || AssetSystem.IsOvertaken(this))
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
        if (ReplacesOthers)
            AssetSystem.NoteReplacement(Turn);
        operation = SceneManager.LoadSceneAsync(scene, mode);
        States = EAssetStates.Checking;
    }

    private protected override void CheckLoading()
    {
        if (!operation!.isDone)
            return;
        isPassedOver = operation.Scene is null;
        Finish(isPassedOver ? EAssetStates.Fail : EAssetStates.Success);
    }
}
