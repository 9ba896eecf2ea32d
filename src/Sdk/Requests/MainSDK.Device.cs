using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// The state of the device and of the network, and the debug settings.
public sealed partial class MainSDK
{
    /// <summary>Returns the network state, or -1 if it is unknown.</summary>
    public int SdkFetchNetState() => Ask(SDKMethodName.SDKFetchNetState, null, -1);

    public void StartRecyclePing(string host, string serverType) =>
        UNBridge.Call(SDKMethodName.SDKStartRecyclePing, new JsonObject { ["host"] = host, ["serverType"] = serverType });

    /// <summary>
    /// Calls the callback with the charging state now and after every change, until <see cref="SdkBatteryUnregisterReceiver"/> is
    /// called.
    /// </summary>
    public void SdkBatteryRegisterReceiver(Action<BatteryInfoCallbackResult>? callback)
    {
        Listen(SDKResultName.SdkBatteryRegisterResult, callback, "OnBatteryInfoCallBack:");
        UNBridge.Call(SDKMethodName.SdkBatteryRegister);
    }

    public void SdkBatteryUnregisterReceiver()
    {
        UNBridge.Call(SDKMethodName.SdkBatteryUnregister);
        UNBridge.UnListen(SDKResultName.SdkBatteryRegisterResult);
    }

    public bool SdkIsCharging() => AskBool(SDKMethodName.SdkIsCharging);

    public double SdkBatteryLevel() => AskNumber(SDKMethodName.SdkBatteryLevel);

    /// <summary>
    /// Calls the callback with the headset state now and after every change, until <see cref="SdkHeadsetUnregisterReceiver"/> is
    /// called.
    /// </summary>
    public void SdkHeadsetRegisterReceiver(Action<HeadsetInfoCallbackResult>? callback)
    {
        Listen(SDKResultName.SdkHeadsetRegisterResult, callback, "OnHeadsetInfoCallBack:");
        UNBridge.Call(SDKMethodName.SdkHeadsetRegister);
    }

    public void SdkHeadsetUnregisterReceiver()
    {
        UNBridge.Call(SDKMethodName.SdkHeadsetUnregister);
        UNBridge.UnListen(SDKResultName.SdkHeadsetRegisterResult);
    }

    public bool SdkIsHeadsetPlugged() => AskBool(SDKMethodName.SdkIsHeadsetPlugged);

    public double SdkScreenBrightness() => AskNumber(SDKMethodName.SdkScreenBrightness);

    public void SdkSetScreenBrightness(float brightness) =>
        UNBridge.Call(SDKMethodName.SdkSetScreenBrightness, new JsonObject { ["brightness"] = (double)brightness });

    public double SdkCurrentWindowBrightness() => AskNumber(SDKMethodName.SdkGetCurrentWindowBrightness);

    public void SdkSetCurrentWindowBrightness(float brightness) =>
        UNBridge.Call(SDKMethodName.SdkSetCurrentWindowBrightness, new JsonObject { ["brightness"] = (double)brightness });

    public int SdkIsScreenAnomalous() => (short)AskNumber(SDKMethodName.SdkIsScreenAnomalous);

    public void SdkShowFloatingView() => UNBridge.Call(SDKMethodName.SdkShowFloating);

    public void SdkHideFloatingView() => UNBridge.Call(SDKMethodName.SdkHideFloating);

    public bool SdkIsDebugEnable() => AskBool(SDKMethodName.SdkIsDebugEnable);

    public void SdksetDebug(bool enable) => Switch(SDKMethodName.SdksetDebug, enable);

    public bool SdkIsRNDebugEnable() => AskBool(SDKMethodName.SdkIsRNDebugEnable);

    public void SdksetRnDebug(bool enable) => Switch(SDKMethodName.SdksetRNDebugEnable, enable);

    public bool SdkIsSandboxEnable() => AskBool(SDKMethodName.SdkIsSandboxEnable);

    public void SdksetSandboxEnable(bool enable) => Switch(SDKMethodName.SdksetSandboxEnable, enable);

    public bool SdkIsZQVEnable() => AskBool(SDKMethodName.SdkIsZQVEnable);

    public void SdksetZQVEnable(bool enable, string zqvHeader = "prod") =>
        UNBridge.Call(SDKMethodName.SdksetZQVEnable, new JsonObject { ["enable"] = enable, ["zqvHeader"] = zqvHeader });

    static void Switch(string target, bool enable) => UNBridge.Call(target, new JsonObject { ["enable"] = enable });
}
