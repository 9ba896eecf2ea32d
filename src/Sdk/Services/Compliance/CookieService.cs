/*
 * Passes cookie consent queries and changes on to the shared SDK object. Each SDK answer is
 * converted to a Result before the caller's delegate receives it. The constructor registers the
 * name "Cookie" with the SDK, so this happens as soon as ComplianceService creates its field.
 */
using QMSDK;

namespace QSDK;

public delegate void ComplianceQueryIsCookieUsedDelegate(Result result, bool isUsed);

public delegate void ComplianceModifyCookieUseStatusDelegate(Result result);

public interface ICookieService : IService
{
    void QueryIsCookieUsed(ComplianceQueryIsCookieUsedDelegate? queryIsCookieUsedDelegate);
    void ModifyCookieUseStatus(bool useCookie, ComplianceModifyCookieUseStatusDelegate? modifyCookieUseStatusCallback);
}

/// <summary>Queries and changes the player's consent to cookies.</summary>
public sealed class CookieService : ICookieService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public CookieService() => qsdk.SdkRegister("Cookie");

    public void QueryIsCookieUsed(ComplianceQueryIsCookieUsedDelegate? queryIsCookieUsedDelegate)
    {
        GLog.LogInfo("QueryIsCookieUsed");
        qsdk.SdkComplianceQueryIsCookieUsed(ret =>
            InnerTools.SafeInvoke(() => queryIsCookieUsedDelegate!(ret.ConvertToResult(), ret.status))
        );
    }

    public void ModifyCookieUseStatus(bool useCookie, ComplianceModifyCookieUseStatusDelegate? modifyCookieUseStatusCallback)
    {
        GLog.LogInfo($"ModifyCookieUseStatus, useCookie: {useCookie}");
        // The callback receives only a Result, not the new setting. A caller that wants to read
        // the setting back has to call QueryIsCookieUsed.
        qsdk.SdkComplianceModifyCookieUseStatus(
            useCookie,
            ret => InnerTools.SafeInvoke(() => modifyCookieUseStatusCallback!(ret.ConvertToResult()))
        );
    }
}
