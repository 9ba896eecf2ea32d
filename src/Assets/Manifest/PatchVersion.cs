/*
 * Carries the version data through JSON: Serialize writes an instance to a file and Deserialize
 * rebuilds one, unless HotFix.Replaces takes over the call.
 */
using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>Specifies the resources that belong to a version of the game, and the engine version that they need.</summary>
[ScriptApi]
public sealed class PatchVersion
{
    public long game_version;
    public long min_engine_version;
    public string PatchMd5 = "";
    public string Launch = "";

    public PatchVersion() { }

    /// <summary>
    /// Leaves min_engine_version at 0, so a caller that needs a minimum must set that field before
    /// calling Serialize.
    /// </summary>
    public PatchVersion(long version, string hash, string launch)
    {
        game_version = version;
        PatchMd5 = hash;
        Launch = launch;
    }

    public static void Serialize(string savePath, PatchVersion version)
    {
        if (HotFix.Replaces(830, savePath, version))
            return;
        AtomicFile.Write(savePath, JsonUtility.ToJson(version));
    }

    public static PatchVersion Deserialize(string jsonData)
    {
        if (HotFix.Replaces(831, out PatchVersion result, jsonData))
            return result;
        // The argument is the JSON text itself, not a path, so the caller must read the file
        // first.
        return JsonUtility.FromJson<PatchVersion>(jsonData);
    }
}
