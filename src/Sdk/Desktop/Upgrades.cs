/*
 * Gives upgrade requests fixed answers without contacting a server. The checks return needUpgrade
 * as false, while requests to start or continue an upgrade get the answer of
 * CreateNoUpgradeAnswer, which they raise as their event. Only restartApp has an effect on the
 * client, through Restart.Request.
 */
using System.Net.NetworkInformation;
using System.Text.Json.Nodes;
using Engine;
using Engine.Platform;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Upgrades))]

namespace Sdk.Desktop;

/// <summary>
/// Reports that there is no newer version, because desktop clients are not upgraded through the platform side. Can restart the
/// client.
/// </summary>
sealed class Upgrades : PlatformService
{
    [Answers("registerUpgrade", "cancelCustomUpgrade", "cancelExecution")]
    void Ignore() { }

    /// <summary>
    /// The network test only tells yes or no, so any available connection is reported as Wifi.
    /// </summary>
    [Answers("checkUpgrade", "checkUpgradeV2")]
    JsonObject Check() =>
        new()
        {
            ["needUpgrade"] = false,
            ["netStatus"] = (int)(NetworkInterface.GetIsNetworkAvailable() ? NetStatus.Wifi : NetStatus.NoNetwork),
        };

    [Answers("queryUpgradeInfoForOwnRule")]
    JsonObject Query() => new() { ["needUpgrade"] = false };

    [Answers("startCustomUpgrade", "startCustomUpgradeV2", Event = "upgradeDownloadResult")]
    JsonObject Download() => CreateNoUpgradeAnswer("downloadStatus", (int)UpgradeDownloadStatus.OtherFailed);

    [Answers("startUpgradeForOwnRule", "startUpgradeForOwnRuleV2", Event = "ownRuleUpgradeEvent")]
    JsonObject StartOwnRuleUpgrade() => CreateNoUpgradeAnswer("lifeCycle", (int)OwnRuleLifeCycle.OnTaskStop);

    [Answers("continueExecution", Event = "continueExecutionEvent")]
    JsonObject Continue() => CreateNoUpgradeAnswer("status", (int)OwnRuleStatus.OnEnd);

    /// <summary>
    /// The events share the code and message but name their state differently, so the caller passes
    /// the member: Continue yields code, message and "status".
    /// </summary>
    static JsonObject CreateNoUpgradeAnswer(string member, int state) =>
        new()
        {
            ["code"] = ErrorCode.UpgradeNoNeedUpgrade,
            ["message"] = "There is no newer version.",
            [member] = state,
        };

    [Answers("restartApp")]
    void RestartClient() => Restart.Request();

    /// <summary>
    /// Installs nothing and does not throw; the path only appears in a logged warning.
    /// </summary>
    [Answers("overwriteInstallApk")]
    void InstallPackage(JsonObject param) =>
        LogUtils.W($"Cannot install packages on a desktop: {DataUtils.GetString(param, "apkPath")}");
}
