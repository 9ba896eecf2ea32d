using Engine;

namespace Ambrix.AssetBundles;

/// <summary>One asset of the manifest: the bundle that holds it and those it needs, as places in the list of bundles.</summary>
[ScriptApi]
public sealed class PatchAsset
{
    public string AssetPath = "";
    public int BundleID;
    public int[] DependIDs = [];

    /// <summary>The place of its group in the list of group names; -1 when it belongs to none.</summary>
    public int GroupID = -1;
}
