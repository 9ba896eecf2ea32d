using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Loads a scene out of its bundle, in place of the open scenes or beside them.</summary>
public sealed class AssetSceneProvider : BundledProvider
{
    LoadSceneMode mode;
    bool isPassedOver;
    AsyncOperation? operation;
    string? file;

    public AssetSceneProvider(string scenePath, bool add, long turn)
        : base(scenePath, assetType: null)
    {
        Turn = turn;
        mode = add ? LoadSceneMode.Additive : LoadSceneMode.Single;
        Bundles.SetSceneBundle();
    }

    /// <summary>The scene was there and has been unloaded since, as when another one has replaced it, or goes with the next frame.</summary>
    public bool IsOver =>
        States == EAssetStates.Success
        && !Enumerable
            .Range(0, SceneManager.sceneCount)
            .Select(SceneManager.GetSceneAt)
            .Any(scene => scene.path == file && !scene.IsLeaving);

    internal bool ReplacesOthers => mode == LoadSceneMode.Single;

    /// <summary>When somebody last asked for it, by the number of his call.</summary>
    internal long Turn { get; private set; }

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
            Turn = turn;
            if (!add || RefCount == 0)
                mode = add ? LoadSceneMode.Additive : LoadSceneMode.Single;
            return true;
        }
        bool isAlone = IsDone ? SceneManager.sceneCount == 1 : ReplacesOthers;
        if (isPassedOver || !add && !isAlone)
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
        file = scene.Path;
        operation = SceneManager.LoadSceneAsync(scene, mode);
        States = EAssetStates.Checking;
    }

    private protected override void CheckLoading()
    {
        if (operation!.isDone)
            Finish(EAssetStates.Success);
    }
}
