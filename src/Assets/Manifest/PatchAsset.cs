using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// An asset in the manifest. The IDs of the bundle that contains the asset, and of the bundles that it needs, are indices in the
/// list of bundles.
/// </summary>
[ScriptApi]
public sealed class PatchAsset
{
    public string AssetPath = "";
    public int BundleID;
    public int[] DependIDs = [];

    /// <summary>The index of the asset's group in the list of group names, or -1 if it belongs to no group.</summary>
    public int GroupID = -1;
}
