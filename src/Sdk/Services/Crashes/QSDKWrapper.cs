using Engine;

namespace QSDK;

/// <summary>Returns the state of the publisher's services.</summary>
public static class QSDKManager
{
    public static bool NeedInitQsdk() => true;

    public static bool IsQsdkInit() => GameSDK.Instance.IsQsdkInit;
}

/// <summary>Returns the state of the publisher's services to scripts.</summary>
[ScriptApi]
public static class QSDKWrapper
{
    public static bool NeedInitQsdk() => QSDKManager.NeedInitQsdk();

    public static bool IsQsdkInit() => QSDKManager.IsQsdkInit();

    public static bool IsUseQsdkOversea() => true;

    public static bool IsUseQsdkDomestic() => false;

    public static bool IsUseQsdkOverseaPC() => false;

    /// <summary>Adds information from the scripts to the reports of errors that end the client.</summary>
    public static void SetQSDKCrashScriptCallback() => CrashService.ScriptCallback = new();
}
