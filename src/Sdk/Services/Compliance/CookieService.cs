using System.Text.Json.Nodes;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

public delegate void ComplianceQueryIsCookieUsedDelegate(Result result, bool isUsed);

public delegate void ComplianceModifyCookieUseStatusDelegate(Result result);

public interface ICookieService : IService
{
    void QueryIsCookieUsed(ComplianceQueryIsCookieUsedDelegate? queryIsCookieUsedDelegate);
    void ModifyCookieUseStatus(bool useCookie, ComplianceModifyCookieUseStatusDelegate? modifyCookieUseStatusCallback);
}

/// <summary>Whether the player has agreed to cookies.</summary>
public sealed class CookieService : ICookieService
{
    const string Init = "registerCookie";
    const string SdkQueryIsCookieUsed = "complianceQueryCookieSwitchStatusInterface";
    const string SdkModifyCookieUseStatus = "complianceModifyCookieSwitchStatusInterface";

    public CookieService() => UNBridge.Call(Init);

    public void QueryIsCookieUsed(ComplianceQueryIsCookieUsedDelegate? queryIsCookieUsedDelegate)
    {
        GLog.LogInfo("QueryIsCookieUsed");
        UNBridge.Call(
            SdkQueryIsCookieUsed,
            null,
            QMUNCallbackHandler.For<QueryIsCookieUsedResult>(
                ret => InnerTools.SafeInvoke(() => queryIsCookieUsedDelegate!(InnerTools.ConvertToResult(ret), ret.status)),
                "queryIsCookieUsedCallback:"
            )
        );
    }

    public void ModifyCookieUseStatus(bool useCookie, ComplianceModifyCookieUseStatusDelegate? modifyCookieUseStatusCallback)
    {
        GLog.LogInfo($"ModifyCookieUseStatus, useCookie: {useCookie}");
        UNBridge.Call(
            SdkModifyCookieUseStatus,
            new JsonObject { ["status"] = useCookie },
            QMUNCallbackHandler.For<CallbackResult>(
                ret => InnerTools.SafeInvoke(() => modifyCookieUseStatusCallback!(InnerTools.ConvertToResult(ret))),
                "modifyCookieUseStatusCallback:"
            )
        );
    }
}
