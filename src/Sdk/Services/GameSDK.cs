using Engine;
using QMSDK;

namespace QSDK;

public delegate void InitializeDelegate(Result result);

/// <summary>The publisher's services as a whole.</summary>
[ScriptApi(WithoutMembers = true)]
public interface IQSDK
{
    /// <summary>Whether the services have answered and can be used.</summary>
    bool IsQsdkInit { get; }

    void Initialize(InitializeDelegate? callback);
}

/// <summary>Where they begin.</summary>
[ScriptApi]
public static class GameSDK
{
    public static IQSDK Instance { get; } = new QSDKInner();
}

/// <inheritdoc/>
[ScriptApi]
public sealed class QSDKInner : IQSDK
{
    public bool isQsdkInit;

    public bool IsQsdkInit => isQsdkInit;

    /// <summary>Starts the services. Each call gets its own answer; the client makes the first one itself, before any script.</summary>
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
