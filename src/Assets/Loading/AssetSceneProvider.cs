using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Loads a scene out of its bundle, in place of the open scenes or beside them.</summary>
public sealed class AssetSceneProvider : BundledProvider
{
    readonly LoadSceneMode mode;
    AsyncOperation? operation;
    string? file;

    public AssetSceneProvider(string scenePath, bool add)
        : base(scenePath, assetType: null)
    {
        mode = add ? LoadSceneMode.Additive : LoadSceneMode.Single;
        Bundles.SetSceneBundle();
    }

    /// <summary>The scene was there and has been unloaded since, as when another one has replaced it.</summary>
    public bool IsOver =>
        States == EAssetStates.Success
        && Enumerable.Range(0, SceneManager.sceneCount).All(index => SceneManager.GetSceneAt(index).path != file);

    internal bool ReplacesOthers => mode == LoadSceneMode.Single;

    internal bool IsDownloading => Bundles.Loaders.Any(loader => loader.IsDownloading);

    public override float Progress => operation?.progress ?? 0;

    public override int GetLoadingSceneMode() => (int)mode;

    public override void WaitForAsyncComplete() => throw CannotWait();

    internal static NotSupportedException CannotWait() => new("Pallad scene is not support WaitForAsyncComplete.");

    private protected override void StartLoading(AssetBundle bundle)
    {
        if (!AssetSystem.IsItsTurn(this))
            return;
        if (((IAssetResolver)bundle).FindScene(AssetName) is not { } scene)
        {
            Debug.LogError("Failed to load scene : " + AssetName);
            Finish(EAssetStates.Fail);
            return;
        }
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
