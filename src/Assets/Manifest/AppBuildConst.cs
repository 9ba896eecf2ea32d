/*
 * Keeps the build values in public fields and carries them through JSON: Serialize writes an
 * instance to a file, and Deserialize rebuilds one from the text. Each method first passes its own
 * number and arguments to HotFix.Replaces, and its built-in body runs only if that returns false.
 */
using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// The values that were set when the application was built, for example its version, the URL of its patches and its region.
/// </summary>
[ScriptApi]
public sealed class AppBuildConst
{
    public long Version;
    public string BranchName = "";
    public string PatchURL = "";
    public bool IsLoadFromStreamAssets;
    public bool IsDownLoadPatch;
    public string Region = "";

    public AppBuildConst() { }

    public AppBuildConst(
        long version,
        string name,
        string patchURL,
        bool isLoadFromStreamAssets,
        bool isDownLoadPatch,
        string region
    )
    {
        Version = version;
        BranchName = name;
        PatchURL = patchURL;
        IsLoadFromStreamAssets = isLoadFromStreamAssets;
        IsDownLoadPatch = isDownLoadPatch;
        Region = region;
    }

    public bool IsOversea()
    {
        if (HotFix.Replaces(807, out bool result, this))
            return result;
        // The comparison is exact and case-sensitive, so "CN" and the default empty region both
        // count as oversea.
        return Region != "cn";
    }

    public bool IsDebug()
    {
        if (HotFix.Replaces(808, out bool result, this))
            return result;
        // Only the exact name "Release" turns debugging off. An instance whose branch name was
        // never set therefore counts as a debug build.
        return BranchName != "Release";
    }

    public static void Serialize(string savePath, AppBuildConst build)
    {
        if (HotFix.Replaces(809, savePath, build))
            return;
        AtomicFile.Write(savePath, JsonUtility.ToJson(build));
    }

    public static AppBuildConst Deserialize(string jsonData)
    {
        if (HotFix.Replaces(810, out AppBuildConst result, jsonData))
            return result;
        return JsonUtility.FromJson<AppBuildConst>(jsonData);
    }
}
