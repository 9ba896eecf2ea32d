using System.Text.Json;
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// The requests for newer versions of the client. The callback of an operation receives all later events, until the operation is
/// started again.
/// </summary>
public sealed class BaseUpgradeSDK
{
    const string Init = "registerUpgrade";
    const string CheckUpgrade = "checkUpgrade";
    const string CheckUpgradeV2 = "checkUpgradeV2";
    const string CustomUpgrade = "startCustomUpgrade";
    const string CustomUpgradeV2 = "startCustomUpgradeV2";
    const string CancelCustom = "cancelCustomUpgrade";
    const string QueryOwnRule = "queryUpgradeInfoForOwnRule";
    const string OwnRule = "startUpgradeForOwnRule";
    const string OwnRuleV2 = "startUpgradeForOwnRuleV2";
    const string Continue = "continueExecution";
    const string Cancel = "cancelExecution";
    const string Restart = "restartApp";
    const string OverwriteInstall = "overwriteInstallApk";

    const string UpgradeDownloading = "upgradeDownloadResult";
    const string OwnRuleUpgradeEvent = "ownRuleUpgradeEvent";
    const string ContinueExecutionEvent = "continueExecutionEvent";

    public BaseUpgradeSDK() => UNBridge.Call(Init);

    public void CheckForceUpgrade(Action<CheckUpgradeResult>? callBack, bool withUI) => Check(CheckUpgrade, callBack, withUI);

    public void CheckForceUpgradeV2(Action<CheckUpgradeResult>? callBack, bool withUI) => Check(CheckUpgradeV2, callBack, withUI);

    static void Check(string target, Action<CheckUpgradeResult>? callBack, bool withUI) =>
        UNBridge.Call(target, new JsonObject { ["withUI"] = withUI }, CreateHandler(callBack, "OnCheckUpgradeCallback"));

    public void StartCustomUpgrade(Action<DownloadUpdateResult>? callBack) =>
        StartOperation(CustomUpgrade, null, UpgradeDownloading, callBack, "OnUpgradeDownloadCallback");

    public void StartCustomUpgradeV2(Action<DownloadUpdateResult>? callBack) =>
        StartOperation(CustomUpgradeV2, null, UpgradeDownloading, callBack, "OnUpgradeDownloadCallback");

    public void CancelCustomUpgrade() => UNBridge.Call(CancelCustom);

    public void QueryUpgradeInfoForOwnRule(Action<QueryUpgradeInfoResult>? callBack) =>
        UNBridge.Call(QueryOwnRule, null, CreateHandler(callBack, "OnQueryUpgradeInfoCallback"));

    /// <param name="ownRuleUpgradeInfo">The upgrade information, which is passed on to the platform side.</param>
    public void StartUpgradeForOwnRule(QSDK.OwnRuleUpgradeInfo? ownRuleUpgradeInfo, Action<StartUpgradeInfoResult>? callBack) =>
        StartOperation(OwnRule, CreateParameters(ownRuleUpgradeInfo), OwnRuleUpgradeEvent, callBack, "OnStartUpgradeCallback");

    public void StartUpgradeForOwnRuleV2(QSDK.OwnRuleUpgradeInfo? ownRuleUpgradeInfo, Action<StartUpgradeInfoResult>? callBack) =>
        StartOperation(OwnRuleV2, CreateParameters(ownRuleUpgradeInfo), OwnRuleUpgradeEvent, callBack, "OnStartUpgradeCallback");

    static JsonObject CreateParameters(QSDK.OwnRuleUpgradeInfo? info) =>
        new() { ["upgradeInfoWrapper"] = JsonSerializer.SerializeToNode(info, Json.FieldOptions) };

    public void ContinueExecution(QSDK.OwnRuleLifeCycle ownRuleLifeCycle, Action<ContinueExecutionResult>? callBack) =>
        StartOperation(
            Continue,
            new() { ["lifeCycle"] = (int)ownRuleLifeCycle },
            ContinueExecutionEvent,
            callBack,
            "OnContinueExecutionCallback"
        );

    public void CancelExecution() => UNBridge.Call(Cancel);

    public void RestartApp() => UNBridge.Call(Restart);

    public void OverwriteInstallApk(string? apkPath) => UNBridge.Call(OverwriteInstall, new JsonObject { ["apkPath"] = apkPath });

    static void StartOperation<T>(string target, JsonObject? param, string eventTarget, Action<T>? callBack, string logPrefix)
        where T : new()
    {
        UNBridge.Listen(eventTarget, CreateHandler(callBack, logPrefix));
        UNBridge.Call(target, param);
    }

    static QMUNCallbackHandler CreateHandler<T>(Action<T>? callBack, string logPrefix)
        where T : new() => QMUNCallbackHandler.Create(callBack, logPrefix, "Upgrade");
}

/// <summary>Provides the shared <see cref="BaseUpgradeSDK"/> instance.</summary>
public sealed class QMUpgradeMgr : ServiceSingleton<QMUpgradeMgr>
{
    QMUpgradeMgr() { }

    public BaseUpgradeSDK SDK { get; } = new();
}
