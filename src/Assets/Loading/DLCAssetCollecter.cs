using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

[ScriptApi]
public enum CollectPart
{
    NOT_COLLECT = 0,
    PART1 = 1,
    PART2 = 2,
}

/// <summary>Does nothing itself. Scripts can replace its methods to record which assets the game uses.</summary>
[ScriptApi]
public static class DLCAssetCollecter
{
    public static CollectPart cur_status;

    public static void SetCollectStatus(CollectPart status)
    {
        if (HotFix.Replaces(851, status))
            return;
        cur_status = CollectPart.NOT_COLLECT;
    }

    public static void AddAsset(string path)
    {
        if (HotFix.Replaces(852, path))
            return;
    }

    public static void SaveAssets(CollectPart status)
    {
        if (HotFix.Replaces(853, status))
            return;
    }
}
