using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// What the asset system asks of the scripts: to fetch bundles that are missing, and to hear of loads while assets are
/// simulated. The functions are those of the script module "vosk_dlc".
/// </summary>
static class ScriptCalls
{
    const string Module = "vosk_dlc";

    /// <summary>Calls a function of a script module with arguments; tests answer in its place.</summary>
    public static Action<string, string, object[]> Caller { get; set; } = CallScript;

    public static void DownloadBundle(string bundleName, bool isWaitedFor) =>
        Caller(Module, "DownloadBundle", [bundleName, isWaitedFor]);

    public static void DownloaderTick() => Caller(Module, "DownloaderTick", []);

    public static void CheckAsset(string path) => Caller(Module, "CheckAsset", [path]);

    public static void CallScript(string module, string function, object[] arguments)
    {
        if (VAzavizEnv.CheckEnv())
            VAzavizEnv.PyCallCommon(module, function, arguments);
        else
            Debug.LogError($"{module}.{function} cannot be called: no scripts are running");
    }
}
