using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// The state of the device and of the network, and the debug settings.
public sealed partial class MainSDK
{
    /// <summary>Returns 1 if a network is available, 0 if not, or -1 if the state is unknown.</summary>
    public int SdkFetchNetState() => Query(SDKMethodName.SDKFetchNetState, null, -1);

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

    public bool SdkIsCharging() => QueryBool(SDKMethodName.SdkIsCharging);

    public double SdkBatteryLevel() => QueryNumber(SDKMethodName.SdkBatteryLevel);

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

    public bool SdkIsHeadsetPlugged() => QueryBool(SDKMethodName.SdkIsHeadsetPlugged);

    public double SdkScreenBrightness() => QueryNumber(SDKMethodName.SdkScreenBrightness);

    public void SdkSetScreenBrightness(float brightness) =>
        UNBridge.Call(SDKMethodName.SdkSetScreenBrightness, new JsonObject { ["brightness"] = (double)brightness });

    public double SdkCurrentWindowBrightness() => QueryNumber(SDKMethodName.SdkGetCurrentWindowBrightness);

    public void SdkSetCurrentWindowBrightness(float brightness) =>
        UNBridge.Call(SDKMethodName.SdkSetCurrentWindowBrightness, new JsonObject { ["brightness"] = (double)brightness });

    public int SdkIsScreenAnomalous() => (short)QueryNumber(SDKMethodName.SdkIsScreenAnomalous);

    public void SdkShowFloatingView() => UNBridge.Call(SDKMethodName.SdkShowFloating);

    public void SdkHideFloatingView() => UNBridge.Call(SDKMethodName.SdkHideFloating);

    public bool SdkIsDebugEnable() => QueryBool(SDKMethodName.SdkIsDebugEnable);

    public void SdksetDebug(bool enable) => SendSwitch(SDKMethodName.SdksetDebug, enable);

    public bool SdkIsRNDebugEnable() => QueryBool(SDKMethodName.SdkIsRNDebugEnable);

    public void SdksetRnDebug(bool enable) => SendSwitch(SDKMethodName.SdksetRNDebugEnable, enable);

    public bool SdkIsSandboxEnable() => QueryBool(SDKMethodName.SdkIsSandboxEnable);

    public void SdksetSandboxEnable(bool enable) => SendSwitch(SDKMethodName.SdksetSandboxEnable, enable);

    public bool SdkIsZQVEnable() => QueryBool(SDKMethodName.SdkIsZQVEnable);

    public void SdksetZQVEnable(bool enable, string zqvHeader = "prod") =>
        UNBridge.Call(SDKMethodName.SdksetZQVEnable, new JsonObject { ["enable"] = enable, ["zqvHeader"] = zqvHeader });

    static void SendSwitch(string target, bool enable) => UNBridge.Call(target, new JsonObject { ["enable"] = enable });
}
