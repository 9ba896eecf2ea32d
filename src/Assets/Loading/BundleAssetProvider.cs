using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// The base class for loads from a bundle. The bundle that contains the asset and the bundles on which it depends are opened
/// first. If one of the latter cannot be opened, the asset is loaded anyway.
/// </summary>
public abstract class BundleAssetProvider : AssetProviderBase
{
    private protected BundleAssetProvider(string assetPath, Type? assetType)
        : base(assetPath, assetType)
    {
        Bundles = new(assetPath);
        Bundles.Reference();
    }

    private protected BundleFileGrouper Bundles { get; }

    public override void Update()
    {
        if (States == EAssetStates.None)
            States = EAssetStates.CheckBundle;
        if (States == EAssetStates.CheckBundle)
            CheckBundles();
        if (States == EAssetStates.Loading)
            StartLoading(Bundles.OwnerAssetBundle!);
        if (States == EAssetStates.Checking)
            CheckLoading();
    }

    public override void ReGroupRef() => Bundles.Reference();

    public override void Destory()
    {
        base.Destory();
        Bundles.Release();
    }

    /// <summary>
    /// Starts the load and sets the state to Checking, or completes the load. If the state stays the same, the method is called
    /// again in the next frame.
    /// </summary>
    private protected abstract void StartLoading(AssetBundle bundle);

    /// <summary>Completes the load if the operation that was started is done.</summary>
    private protected abstract void CheckLoading();

    void CheckBundles()
    {
        Bundles.AddNewDependencies();
        if (IsWaitForAsyncComplete)
            Bundles.WaitForAsyncComplete();
        if (!Bundles.IsDone())
            return;
        if (Bundles.OwnerAssetBundle is null)
        {
            Finish(EAssetStates.Fail);
            return;
        }
        foreach (string name in Bundles.FailedDependencies)
            Debug.LogError($"{AssetPath} needs the bundle {name}, which could not be opened");
        States = EAssetStates.Loading;
    }
}
