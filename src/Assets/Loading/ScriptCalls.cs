using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// What the asset system asks of the scripts: to fetch bundles that are missing, and to hear of loads while assets are
/// simulated. The functions are those of the script module "vosk_dlc".
/// </summary>
public static class ScriptCalls
{
    const string Module = "vosk_dlc";

    /// <summary>Calls a function of a script module with arguments. The script host sets it when it starts.</summary>
    public static Action<string, string, object[]>? Caller { get; set; }

    internal static void DownloadBundle(string bundleName, bool isWaitedFor) => Call("DownloadBundle", bundleName, isWaitedFor);

    internal static void DownloaderTick() => Call("DownloaderTick");

    internal static void CheckAsset(string path) => Call("CheckAsset", path);

    static void Call(string function, params object[] arguments)
    {
        if (Caller is null)
            Debug.LogError($"{Module}.{function} cannot be called: no scripts are running");
        else
            Caller(Module, function, arguments);
    }
}
