using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// Represents an asset while the direct access of the authoring tool is simulated. Scripts end the simulation before their first
/// load. The provider only notifies scripts of the request. It never completes, because there is nothing to load from.
/// </summary>
public class AssetDatabaseProvider : AssetProviderBase
{
    public AssetDatabaseProvider(string assetPath, Type? assetType)
        : base(AssetSystem.BundleServices?.GetEditorBundleName(assetPath) ?? assetPath, assetType)
    {
        if (DLCAssetCollecter.cur_status != CollectPart.NOT_COLLECT)
            DLCAssetCollecter.AddAsset(AssetPath);
        ScriptDownloader.NotifyAssetRequested(AssetPath);
    }

    public override void Update() { }

    public override void ReGroupRef() { }
}

/// <summary>Represents a scene while the direct access of the authoring tool is simulated.</summary>
public sealed class EditorSceneProvider(string scenePath, bool isAdditive) : AssetDatabaseProvider(scenePath, assetType: null)
{
    public override int GetLoadingSceneMode() => (int)(isAdditive ? LoadSceneMode.Additive : LoadSceneMode.Single);

    public override void WaitForAsyncComplete() => throw AssetSceneProvider.CreateWaitException();
}
