using Engine;
using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>Loads an asset, or all assets of a type, from a bundle.</summary>
public sealed class AssetBundleProvider(string assetPath, Type assetType, bool isAll) : BundleAssetProvider(assetPath, assetType)
{
    AssetBundleRequest? request;

    public override float Progress => request?.progress ?? 0;

    internal override Object? KeepAsset() =>
        AssetObject is { } asset
            ? AssetSystem.Catalog.Keep(AssetFormats.GetPath(asset) ?? AssetPath, AssetType!, asset, Bundles)
            : null;

    private protected override void StartLoading(AssetBundle bundle)
    {
        if (!IsWaitForAsyncComplete)
            request = isAll ? bundle.LoadAllAssetsAsync(AssetType!) : bundle.LoadAssetAsync(AssetPath, AssetType!);
        else if (isAll)
            AllAssets = bundle.LoadAllAssets(AssetType!);
        else
            AssetObject = bundle.LoadAsset(AssetPath, AssetType!);
        States = EAssetStates.Checking;
    }

    private protected override void CheckLoading()
    {
        if (request is { isDone: false } && !IsWaitForAsyncComplete)
            return;
        // If a caller is waiting, reading the result completes the request.
        if (request is not null && isAll)
            AllAssets = request.allAssets;
        else if (request is not null)
            AssetObject = request.asset;
        request = null;
        if (isAll)
            AssetObject = AllAssets!.FirstOrDefault();
        if (AssetObject is null)
            Debug.LogError($"Failed to load asset : {AssetName} from bundle : {Bundles.OwnerName}{DescribeExistingAsset()}");
        Finish(AssetObject is null ? EAssetStates.Fail : EAssetStates.Success);
    }

    /// <summary>
    /// Returns a text for the error message that describes the asset at the path, which usually has a different type than
    /// requested.
    /// </summary>
    string DescribeExistingAsset() =>
        isAll ? ""
        : Bundles.OwnerAssetBundle?.LoadAsset(AssetPath, typeof(Object)) is { } asset
            ? $". It is a {asset.GetType().Name}, not a {AssetType!.Name}"
        : SceneFile.IsScene(AssetPath) ? ". It is a scene, which LoadSceneAsync loads"
        : "";
}
