/*
 * Forwards upgrade requests to the platform SDK and converts its answers for the game's callbacks.
 * There are three routes: a check that can show a panel, a custom download with progress messages,
 * and a self-controlled upgrade. The last one runs in order: query the information, start with the
 * object received, then continue step by step. The service keeps no state of its own, so each
 * callback lives only in the lambda given to the SDK.
 */
using Engine;
using QMSDK;

namespace QSDK;

/// <summary>
/// The information object is built for failed answers too, so handlers should look at the result
/// before they rely on its fields.
/// </summary>
public delegate void CheckForceUpgradeDelegate(Result result, UpgradeInfo upgradeInfo);

/// <summary>
/// Can describe many moments of one upgrade, because the status goes from the start of the download
/// to the installation.
/// </summary>
public delegate void DownloadUpdateDelegate(Result result, UpgradeDownloadInfo upradeDownloadInfo);

public delegate void QueryUpgradeInfoDelegate(Result result, OwnRuleUpgradeInfo ownRuleUpgradeInfo);

public delegate void StartUpgradeDelegate(Result result, StartUpgradeInfo startUpgradeInfo);

public delegate void ContinueExecutionDelegate(Result result, ContinueExecutionInfo continueExecutionInfo);

[ScriptApi(WithoutMembers = true)]
public interface IUpgradeService : IService
{
    /// <summary>
    /// The address type of the answer must be read from UrlType, not from UrlTypeV2.
    /// </summary>
    void CheckForceUpgrade(CheckForceUpgradeDelegate? checkForceUpgradeDelegate, bool withUI = true);
    /// <summary>
    /// The address type of the answer must be read from UrlTypeV2: a 2 means SchemeLink here, but
    /// APKLink after CheckForceUpgrade.
    /// </summary>
    void CheckForceUpgradeV2(CheckForceUpgradeDelegate? checkForceUpgradeDelegate, bool withUI = true);
    void StartCustomUpgrade(DownloadUpdateDelegate? callBack);
    void StartCustomUpgradeV2(DownloadUpdateDelegate? callBack);
    void CancelCustomUpgrade();
    void QueryUpgradeInfoForOwnRule(QueryUpgradeInfoDelegate? queryUpgradeInfoDelegate);
    void StartUpgradeForOwnRule(OwnRuleUpgradeInfo? ownRuleUpgradeInfo, StartUpgradeDelegate? startUpgradeDelegate);
    void StartUpgradeForOwnRuleV2(OwnRuleUpgradeInfo? ownRuleUpgradeInfo, StartUpgradeDelegate? startUpgradeDelegate);
    void ContinueExecution(OwnRuleLifeCycle ownRuleLifeCycle, ContinueExecutionDelegate? continueExecutionDelegate);
    void CancelExecution();
    void RestartApp();
    void OverwriteInstallApk(string? apkPath);
}

/// <summary>Provides access to newer versions of the client. Scripts call <c>Upgrade.get_Service()</c>.</summary>
[ScriptApi]
public static class Upgrade
{
    /// <summary>
    /// Gives null when the provider has no upgrade service or returns an object of another type, so
    /// callers must check it.
    /// </summary>
    public static IUpgradeService? Service => ServiceProvider.Instance.GetService(ServiceType.Upgrade, "") as IUpgradeService;
}

/// <summary>
/// Checks for newer versions of the client and installs them: with the publisher's panel, with a download whose progress the game
/// shows, or in steps that the game controls. Can also restart the client. On a desktop, a newer version is never available.
/// </summary>
[ScriptApi]
public sealed class UpgradeService : IUpgradeService
{
    /// <summary>
    /// Read from the manager on each request and not stored, so a request uses the SDK object that
    /// the manager holds at that moment.
    /// </summary>
    static BaseUpgradeSDK Requests => QMUpgradeMgr.instance.SDK;

    /// <summary>
    /// A null delegate is allowed. The request still goes to the SDK, and the null-conditional call
    /// then skips the conversions as well, because its arguments are not evaluated.
    /// </summary>
    public void CheckForceUpgrade(CheckForceUpgradeDelegate? checkForceUpgradeDelegate, bool withUI = true) =>
        Requests.CheckForceUpgrade(
            ret => checkForceUpgradeDelegate?.Invoke(ret.ConvertToResult(), UpgradeInfo.From(ret)),
            withUI
        );

    public void CheckForceUpgradeV2(CheckForceUpgradeDelegate? checkForceUpgradeDelegate, bool withUI = true) =>
        Requests.CheckForceUpgradeV2(
            ret => checkForceUpgradeDelegate?.Invoke(ret.ConvertToResult(), UpgradeInfo.From(ret)),
            withUI
        );

    /// <summary>
    /// The progress arrives through the same callback as the outcome, so the handler must use
    /// Status to tell them apart.
    /// </summary>
    public void StartCustomUpgrade(DownloadUpdateDelegate? callBack) =>
        Requests.StartCustomUpgrade(ret => callBack?.Invoke(ret.ConvertToResult(), UpgradeDownloadInfo.From(ret)));

    public void StartCustomUpgradeV2(DownloadUpdateDelegate? callBack) =>
        Requests.StartCustomUpgradeV2(ret => callBack?.Invoke(ret.ConvertToResult(), UpgradeDownloadInfo.From(ret)));

    /// <summary>
    /// Takes no callback and returns nothing, so the caller learns nothing about the outcome from
    /// this call.
    /// </summary>
    public void CancelCustomUpgrade() => Requests.CancelCustomUpgrade();

    /// <summary>
    /// First call of the self-controlled route. The object that it delivers is the argument for
    /// StartUpgradeForOwnRule or its V2 variant.
    /// </summary>
    public void QueryUpgradeInfoForOwnRule(QueryUpgradeInfoDelegate? queryUpgradeInfoDelegate) =>
        Requests.QueryUpgradeInfoForOwnRule(ret =>
            queryUpgradeInfoDelegate?.Invoke(ret.ConvertToResult(), OwnRuleUpgradeInfo.From(ret))
        );

    /// <summary>
    /// Hands the object to the SDK as it is, null included, without a check here. The LifeCycle in
    /// the answers tells the game which step has been reached.
    /// </summary>
    public void StartUpgradeForOwnRule(OwnRuleUpgradeInfo? ownRuleUpgradeInfo, StartUpgradeDelegate? startUpgradeDelegate) =>
        Requests.StartUpgradeForOwnRule(
            ownRuleUpgradeInfo,
            ret => startUpgradeDelegate?.Invoke(ret.ConvertToResult(), StartUpgradeInfo.From(ret))
        );

    public void StartUpgradeForOwnRuleV2(OwnRuleUpgradeInfo? ownRuleUpgradeInfo, StartUpgradeDelegate? startUpgradeDelegate) =>
        Requests.StartUpgradeForOwnRuleV2(
            ownRuleUpgradeInfo,
            ret => startUpgradeDelegate?.Invoke(ret.ConvertToResult(), StartUpgradeInfo.From(ret))
        );

    /// <summary>
    /// The game names the step to carry out. Its progress arrives as ContinueExecutionInfo, from
    /// OnBegin through OnProgress to OnEnd.
    /// </summary>
    public void ContinueExecution(OwnRuleLifeCycle ownRuleLifeCycle, ContinueExecutionDelegate? continueExecutionDelegate) =>
        Requests.ContinueExecution(
            ownRuleLifeCycle,
            ret => continueExecutionDelegate?.Invoke(ret.ConvertToResult(), ContinueExecutionInfo.From(ret))
        );

    public void CancelExecution() => Requests.CancelExecution();

    /// <summary>Ends the client after this frame and starts it again, with the same command line.</summary>
    public void RestartApp() => Requests.RestartApp();

    /// <summary>
    /// The path goes to the SDK unchecked. StartUpgradeInfo delivers package paths in ApkPath and
    /// NewApkPath.
    /// </summary>
    public void OverwriteInstallApk(string? apkPath) => Requests.OverwriteInstallApk(apkPath);
}
