/*
 * Answers questions about the player's age, cookie consent and open IDs. The age methods delegate
 * to one AgeGateService and only adapt delegate types, while the cookie and open ID methods send
 * requests to qsdk and deliver the converted answer through InnerTools.SafeInvoke.
 */
using QMSDK;

namespace QSDK;

// The player's age and consent to cookies, and the open IDs of users.
public sealed partial class AccountQuorvaneService
{
    /// <summary>
    /// Initialized while the account service is being constructed, so QMSDKMgr.instance and its SDK
    /// must already be usable then.
    /// </summary>
    readonly AgeGateService ageGate = new(QMSDKMgr.instance.SDK.SdkJudgeAgeGate);

    public bool HasPassedAgeGate() => ageGate.HasPassedAgeGate();

    public void FetchInfoForInferUserAge(FetchInfoForInferUserAgeDelegate? fetchInfoForInferUserAgeCallback) =>
        ageGate.FetchInfoForInferUserAge(
            fetchInfoForInferUserAgeCallback is null
                ? null
                : (result, currentTime, window, limitAge, isInCoolingPeriod) =>
                    fetchInfoForInferUserAgeCallback(result, currentTime, (AgeGateWindowType)window, limitAge, isInCoolingPeriod)
        );

    public void ModifyAgeGateStatus(bool status) => ageGate.ModifyAgeGateStatus(status);

    /// <summary>
    /// Invoke turns the public delegate into the type the age gate expects, and the null test keeps
    /// this from failing when no callback is given.
    /// </summary>
    public void ShowAgeGatePanel(AccountShowAgeGatePanelDelegate? showAgeGatePanelCallback) =>
        ageGate.ShowAgeGatePanel(showAgeGatePanelCallback is null ? null : showAgeGatePanelCallback.Invoke);

    public void QueryIsCookieUsed(QueryIsCookieUsedDelegate? queryIsCookieUsedDelegate)
    {
        GLog.LogInfo("QueryIsCookieUsed");
        qsdk.SdkQueryIsCookieUsed(ret =>
            InnerTools.SafeInvoke(() => queryIsCookieUsedDelegate!(ret.ConvertToResult(), ret.status))
        );
    }

    public void ModifyCookieUseStatus(bool useCookie, ModifyCookieUseStatusDelegate? modifyCookieUseStatusCallback)
    {
        GLog.LogInfo($"ModifyCookieUseStatus, useCookie: {useCookie}");
        qsdk.SdkModifyCookieUseStatus(
            useCookie,
            ret => InnerTools.SafeInvoke(() => modifyCookieUseStatusCallback!(ret.ConvertToResult()))
        );
    }

    public void QueryOpenIDByUserID(string userID, QueryOpenIDDelegate? queryOpenIDDelegate)
    {
        GLog.LogInfo("QueryOpenIDByUserID: " + userID);
        qsdk.SdkQuerySdkOpenId(
            userID,
            ret => InnerTools.SafeInvoke(() => queryOpenIDDelegate!(ret.ConvertToResult(), ret.sdkOpenId))
        );
    }
}
