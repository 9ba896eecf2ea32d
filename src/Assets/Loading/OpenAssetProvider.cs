using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>
/// Represents an asset that is not in the manifest but in an open bundle, for example in one that comes with the client.
/// </summary>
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
