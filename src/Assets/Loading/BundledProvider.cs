using Engine;

namespace Ambrix.AssetBundles;

/// <summary>What comes out of a bundle, once that bundle and those it refers to are open.</summary>
public abstract class BundledProvider : AssetProviderBase
{
    private protected BundledProvider(string assetPath, Type? assetType)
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

    /// <summary>Begins to load, and goes on to the state Checking or ends. What has to wait is called again with the next frame.</summary>
    private protected abstract void StartLoading(AssetBundle bundle);

    /// <summary>Ends the load when what was begun is done.</summary>
    private protected abstract void CheckLoading();

    void CheckBundles()
    {
        Bundles.FollowPatch();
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
