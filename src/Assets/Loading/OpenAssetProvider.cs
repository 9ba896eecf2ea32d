using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>An asset that the manifest does not know, but that was found in an open bundle, as those are that the client brings along.</summary>
public sealed class OpenAssetProvider : AssetProviderBase
{
    public OpenAssetProvider(string assetPath, Object asset)
        : base(assetPath, asset.GetType())
    {
        AssetObject = asset;
        States = EAssetStates.Success;
    }

    public override float Progress => 1;

    public override void Update() { }

    public override void ReGroupRef() { }
}
