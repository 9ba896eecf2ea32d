using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// Represents an asset that is requested while <see cref="AssetSystem.SimulationOnEditor"/> is true. The provider notifies
/// scripts of the request, but never loads the asset and never completes.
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

/// <summary>
/// Represents a scene that is requested while <see cref="AssetSystem.SimulationOnEditor"/> is true. The provider never
/// completes.
/// </summary>
public sealed class EditorSceneProvider(string scenePath, bool isAdditive) : AssetDatabaseProvider(scenePath, assetType: null)
{
    public override int GetLoadingSceneMode() => (int)(isAdditive ? LoadSceneMode.Additive : LoadSceneMode.Single);

    public override void WaitForAsyncComplete() => throw AssetSceneProvider.CreateWaitException();
}
