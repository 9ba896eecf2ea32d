using Engine;
using QMSDK;

namespace QSDK;

public delegate void InitializeDelegate(Result result);

/// <summary>The initialization of the publisher's services.</summary>
[ScriptApi(WithoutMembers = true)]
public interface IQSDK
{
    /// <summary>Gets whether the services have been initialized successfully.</summary>
    bool IsQsdkInit { get; }

    void Initialize(InitializeDelegate? callback);
}

/// <summary>Provides access to the initialization of the publisher's services.</summary>
[ScriptApi]
public static class GameSDK
{
    public static IQSDK Instance { get; } = new QSDKInner();
}

/// <inheritdoc cref="IQSDK"/>
[ScriptApi]
public sealed class QSDKInner : IQSDK
{
    public bool isQsdkInit;

    public bool IsQsdkInit => isQsdkInit;

    /// <summary>
    /// Initializes the services and calls the callback with the result. The client itself makes the first call, before any script
    /// runs. If scripts call this method again, their callbacks are also called.
    /// </summary>
    public void Initialize(InitializeDelegate? callback)
    {
        GLog.LogInfo("Pallad SDK Version: " + VersionCode.PalladVersion);
        SdkUtil.IsFromPallad3 = true;
        QMSDKMgr.instance.SDK.SdkInit(answer =>
        {
            if (answer.IsSuccess())
                isQsdkInit = true;
            else
                GLog.LogError($"SDKInit failed, errorCode is:{answer.code}");
            callback?.Invoke(answer.ConvertToResult());
        });
    }
}

public static class VersionCode
{
    public const string PalladVersion = MainSDK.Version;
}

public static class PluginName
{
    public const string QSDK = "qsdk";
}
