using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Calls the functions of the script module "vosk_dlc", which download missing bundles. While
/// <see cref="AssetSystem.SimulationOnEditor"/> is true, the module is also notified of each requested asset.
/// </summary>
static class ScriptDownloader
{
    const string Module = "vosk_dlc";

    /// <summary>Gets or sets the method that calls a function of a script module. Tests replace it.</summary>
    public static Action<string, string, object[]> CallFunction { get; set; } = CallScript;

    public static void DownloadBundle(string bundleName, bool isSynchronous) =>
        CallFunction(Module, "DownloadBundle", [bundleName, isSynchronous]);

    public static void UpdateDownloads() => CallFunction(Module, "DownloaderTick", []);

    public static void NotifyAssetRequested(string path) => CallFunction(Module, "CheckAsset", [path]);

    public static void CallScript(string module, string function, object[] arguments)
    {
        if (VAzavizEnv.CheckEnv())
            VAzavizEnv.PyCallCommon(module, function, arguments);
        else
            Debug.LogError($"Cannot call {module}.{function}: scripts are not running");
    }
}
