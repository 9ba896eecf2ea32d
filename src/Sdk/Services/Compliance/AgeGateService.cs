using Engine;
using QMSDK;

namespace QSDK;

/// <summary>Specifies how the game must ask for the player's age, or that this is not necessary.</summary>
public enum ComplianceAgeGateWindowType
{
    Undefined,
    Date,
    Age,
    BirthYear,
    CheckedPassAgeGate,
    NotCheckedPassAgeGate,
}

public delegate void FetchAgeInfoDelegate(
    Result result,
    long currentTimestamp,
    ComplianceAgeGateWindowType windowType,
    int limitAge,
    bool isInCoolingPeriod
);

public delegate void ShowAgeGatePanelDelegate(Result result, bool hasPassedAgeGate);

[ScriptApi(WithoutMembers = true)]
public interface IAgeGateService : IService
{
    bool HasPassedAgeGate();
    void FetchInfoForInferUserAge(FetchAgeInfoDelegate? fetchAgeInfoDelegate);
    void ModifyAgeGateStatus(bool status);
    void ShowAgeGatePanel(ShowAgeGatePanelDelegate? showAgeGatePanelCallback);
}

/// <summary>
/// Checks whether the player is old enough for the game. On a desktop, the player passes this check without a question as soon as
/// the game requests the panel.
/// </summary>
[ScriptApi]
public sealed class AgeGateService : IAgeGateService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;
    readonly Action<Action<JudgeAgeGateResult>> fetchAgeInfo;

    public AgeGateService()
    {
        fetchAgeInfo = qsdk.SdkComplianceJudgeAgeGate;
        qsdk.SdkRegister("AgeGate");
    }

    /// <summary>Creates an instance that uses another request for the age information.</summary>
    internal AgeGateService(Action<Action<JudgeAgeGateResult>> fetchAgeInfo) => this.fetchAgeInfo = fetchAgeInfo;

    public bool HasPassedAgeGate() => qsdk.SdkQueryAgeGateStatus();

    /// <summary>Calls the callback with the information that the game needs to show its own panel for the player's age.</summary>
    public void FetchInfoForInferUserAge(FetchAgeInfoDelegate? fetchAgeInfoDelegate)
    {
        GLog.LogInfo("FetchInfoForInferUserAge");
        fetchAgeInfo(ret =>
        {
            var window = (ComplianceAgeGateWindowType)ret.windowType;
            InnerTools.SafeInvoke(() =>
                fetchAgeInfoDelegate!(
                    ret.ConvertToResult(),
                    ret.currentTimestamp,
                    Enum.IsDefined(window) ? window : ComplianceAgeGateWindowType.Undefined,
                    ret.limitAge,
                    ret.isInCoolingPeriod
                )
            );
        });
    }

    public void ModifyAgeGateStatus(bool status)
    {
        GLog.LogInfo($"ModifyAgeGateStatus: {status}");
        qsdk.SdkModifyAgeGateStatus(status);
    }

    public void ShowAgeGatePanel(ShowAgeGatePanelDelegate? showAgeGatePanelCallback)
    {
        GLog.LogInfo("ShowAgeGatePanel");
        qsdk.SdkAgeGateInterface(ret =>
            InnerTools.SafeInvoke(() => showAgeGatePanelCallback!(ret.ConvertToResult(), ret.result))
        );
    }
}
