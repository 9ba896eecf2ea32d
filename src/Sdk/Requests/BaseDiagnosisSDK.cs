/*
 * Sends the requests for network tests through UNBridge without a callback, after the constructor
 * has sent the registration.
 */
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>The requests for network tests. They have no answers.</summary>
public sealed class BaseDiagnosisSDK
{
    const string Init = "registerTrellan";
    const string kStartSceneTest = "startUDPSceneTest";
    const string kEndSceneTest = "endUDPSceneTest";
    const string kSetExtraPatams = "setExtraParams";

    public BaseDiagnosisSDK() => UNBridge.Call(Init);

    /// <summary>
    /// Sends no request and just writes a log line.
    /// </summary>
    public void InitThenStartCommonTest() => LogUtils.D("The platform side starts the common speed test by itself.");

    public void StartSceneTest(string ip, string tag)
    {
        LogUtils.D($"StartSceneTest ip:{ip} tag:{tag}");
        // The tag travels under the key "battleID", so renaming the parameter must not change the
        // key.
        UNBridge.Call(kStartSceneTest, new JsonObject { ["ip"] = ip, ["battleID"] = tag });
    }

    public void EndSceneTest() => UNBridge.Call(kEndSceneTest);

    /// <summary>
    /// Null is treated like an empty dictionary, so the key "param" is present in both cases.
    /// </summary>
    public void SetExtraParams(Dictionary<string, object?>? extraParams) =>
        UNBridge.Call(kSetExtraPatams, new JsonObject { ["param"] = SdkUtil.ToJson(extraParams ?? []) });
}

/// <summary>Provides the shared <see cref="BaseDiagnosisSDK"/> instance.</summary>
public sealed class QMDiagnosisMgr : ServiceSingleton<QMDiagnosisMgr>
{
    QMDiagnosisMgr() { }

    public BaseDiagnosisSDK SDK { get; } = new();
}
