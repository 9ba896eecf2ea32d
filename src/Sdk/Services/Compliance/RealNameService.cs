using QMSDK;

namespace QSDK;

public sealed class RealNameState
{
    public bool IsVerified;
}

public delegate void FetchRealNameStateDelegate(Result result, RealNameState realNameState);

public delegate void ComplianceRealNameAuthEventHandler(Result result);

public interface IRealNameService : IService
{
    void FetchRealNameState(FetchRealNameStateDelegate? fetchRealNameStateCallback);
    event ComplianceRealNameAuthEventHandler? RealNameAuthEvent;
    void AuthRealNameWithUI();
}

public static class RealName
{
    public static IRealNameService? Service => ServiceProvider.Instance.GetService(ServiceType.RealName, "") as IRealNameService;
}

/// <summary>Checks whether the player's real name has been verified. On a desktop, every name counts as verified.</summary>
public sealed class RealNameService : IRealNameService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public RealNameService() => qsdk.SdkRegister("RealName");

    public event ComplianceRealNameAuthEventHandler? RealNameAuthEvent;

    public void FetchRealNameState(FetchRealNameStateDelegate? fetchRealNameStateCallback)
    {
        GLog.LogInfo("FetchRealNameState");
        qsdk.SdkIsVerified(ret =>
        {
            if (fetchRealNameStateCallback is { } callback)
                InnerTools.SafeInvoke(() => callback(ret.ConvertToResult(), new() { IsVerified = ret.isVerified }));
        });
    }

    /// <summary>
    /// Requests the verification of the player's real name. <see cref="RealNameAuthEvent"/> reports the result.
    /// </summary>
    public void AuthRealNameWithUI()
    {
        GLog.LogInfo("AuthRealNameWithUI");
        qsdk.SdkRealNameAuth(ret => InnerTools.SafeInvoke(() => RealNameAuthEvent!(ret.ConvertToResult())));
    }
}
