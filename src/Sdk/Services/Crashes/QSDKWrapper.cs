using Engine;

namespace QSDK;

/// <summary>What the game asks about the publisher's services as a whole.</summary>
public static class QSDKManager
{
    public static bool NeedInitQsdk() => true;

    public static bool IsQsdkInit() => GameSDK.Instance.IsQsdkInit;
}

/// <summary>The same for scripts.</summary>
[ScriptApi]
public static class QSDKWrapper
{
    public static bool NeedInitQsdk() => QSDKManager.NeedInitQsdk();

    public static bool IsQsdkInit() => QSDKManager.IsQsdkInit();

    public static bool IsUseQsdkOversea() => true;

    public static bool IsUseQsdkDomestic() => false;

    public static bool IsUseQsdkOverseaPC() => false;

    /// <summary>When a fault ends the client, the scripts are asked what they were doing.</summary>
    public static void SetQSDKCrashScriptCallback() => CrashService.ScriptCallback = new();
}
