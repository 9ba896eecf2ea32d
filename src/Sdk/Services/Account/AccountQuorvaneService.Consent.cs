namespace QSDK;

// The player's age and consent, and the ids by which other users are known.
public sealed partial class AccountQuorvaneService
{
    public bool HasPassedAgeGate() => qsdk.SdkQueryAgeGateStatus();

    public void FetchInfoForInferUserAge(FetchInfoForInferUserAgeDelegate? fetchInfoForInferUserAgeCallback)
    {
        GLog.LogInfo("FetchInfoForInferUserAge");
        qsdk.SdkJudgeAgeGate(ret =>
        {
            var window = (AgeGateWindowType)ret.windowType;
            InnerTools.SafeInvoke(() =>
                fetchInfoForInferUserAgeCallback!(
                    InnerTools.ConvertToResult(ret),
                    ret.currentTimestamp,
                    Enum.IsDefined(window) ? window : AgeGateWindowType.Undefined,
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

    public void ShowAgeGatePanel(AccountShowAgeGatePanelDelegate? showAgeGatePanelCallback)
    {
        GLog.LogInfo("ShowAgeGatePanel");
        qsdk.SdkAgeGateInterface(ret =>
            InnerTools.SafeInvoke(() => showAgeGatePanelCallback!(InnerTools.ConvertToResult(ret), ret.result))
        );
    }

    public void QueryIsCookieUsed(QueryIsCookieUsedDelegate? queryIsCookieUsedDelegate)
    {
        GLog.LogInfo("QueryIsCookieUsed");
        qsdk.SdkQueryIsCookieUsed(ret =>
            InnerTools.SafeInvoke(() => queryIsCookieUsedDelegate!(InnerTools.ConvertToResult(ret), ret.status))
        );
    }

    public void ModifyCookieUseStatus(bool useCookie, ModifyCookieUseStatusDelegate? modifyCookieUseStatusCallback)
    {
        GLog.LogInfo($"ModifyCookieUseStatus, useCookie: {useCookie}");
        qsdk.SdkModifyCookieUseStatus(
            useCookie,
            ret => InnerTools.SafeInvoke(() => modifyCookieUseStatusCallback!(InnerTools.ConvertToResult(ret)))
        );
    }

    public void QueryOpenIDByUserID(string userID, QueryOpenIDDelegate? queryOpenIDDelegate)
    {
        GLog.LogInfo("QueryOpenIDByUserID: " + userID);
        qsdk.SdkQuerySdkOpenId(
            userID,
            ret => InnerTools.SafeInvoke(() => queryOpenIDDelegate!(InnerTools.ConvertToResult(ret), ret.sdkOpenId))
        );
    }
}
