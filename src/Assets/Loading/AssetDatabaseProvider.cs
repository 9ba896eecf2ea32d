using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// Stands for an asset while the authoring tool's direct access is simulated, which the scripts end before their first load.
/// It only tells who asked for what: here there is nothing to load from, so it never finishes.
/// </summary>
public class AssetDatabaseProvider : AssetProviderBase
{
    public AssetDatabaseProvider(string assetPath, Type? assetType)
        : base(AssetSystem.BundleServices?.GetEditorBundleName(assetPath) ?? assetPath, assetType)
    {
        if (DLCAssetCollecter.cur_status != CollectPart.NOT_COLLECT)
            DLCAssetCollecter.AddAsset(AssetPath);
        ScriptCalls.CheckAsset(AssetPath);
    }

    public override void Update() { }

    public override void ReGroupRef() { }
}

/// <summary>The same for a scene.</summary>
public sealed class EditorSceneProvider(string scenePath, bool add) : AssetDatabaseProvider(scenePath, assetType: null)
{
    public override int GetLoadingSceneMode() => (int)(add ? LoadSceneMode.Additive : LoadSceneMode.Single);

    public override void WaitForAsyncComplete() => throw AssetSceneProvider.CannotWait();
}
