using Engine;
using QMSDK;

namespace QSDK;

public enum NetworkState
{
    Unknown = -1,
    NotReachable,
    Wifi,
    _2G,
    _3G,
    _4G,
    _5G,
}

/// <summary>Whether parts of the screen cannot be used, for example because of a camera.</summary>
public enum SystemScreenType
{
    Unknown = -1,
    NotAnomalous,
    Anomalous,
}

public delegate void SystemFetchChargingStatusEventHandler(bool charging);

public delegate void SystemFetchHeadsetStatusEventHandler(bool plugging);

[ScriptApi(WithoutMembers = true)]
public interface ISystemService : IService
{
    event SystemFetchChargingStatusEventHandler? ChargingEvent;
    event SystemFetchHeadsetStatusEventHandler? HeadsetEvent;
    NetworkState NetworkState { get; }
    bool Charging { get; }
    double Electricity { get; }
    bool HeadsetPlugging { get; }
    double ScreenBrightness { get; set; }
    double CurrentWindowBrightness { get; set; }
    SystemScreenType ScreenType { get; }
}

/// <summary>Provides access to the state of the device. Scripts call <c>System.get_Service()</c>.</summary>
[ScriptApi]
public static class System
{
    public static ISystemService? Service => ServiceProvider.Instance.GetService(ServiceType.System, "") as ISystemService;
}

/// <summary>Provides the state of the device, and raises events when it changes.</summary>
[ScriptApi]
public sealed class SystemService : ISystemService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;
    SystemFetchChargingStatusEventHandler? chargingEvent;
    SystemFetchHeadsetStatusEventHandler? headsetEvent;

    /// <summary>Raised with the current state after the first handler is added, and whenever charging starts or stops.</summary>
    public event SystemFetchChargingStatusEventHandler? ChargingEvent
    {
        add
        {
            bool isFirst = chargingEvent is null;
            chargingEvent += value;
            if (isFirst && chargingEvent is not null)
                qsdk.SdkBatteryRegisterReceiver(state => InnerTools.SafeInvoke(() => chargingEvent?.Invoke(state.status)));
        }
        remove
        {
            bool hadHandlers = chargingEvent is not null;
            chargingEvent -= value;
            if (hadHandlers && chargingEvent is null)
                qsdk.SdkBatteryUnregisterReceiver();
        }
    }

    /// <summary>
    /// Raised with the current state after the first handler is added, and whenever a headset is connected or disconnected.
    /// </summary>
    public event SystemFetchHeadsetStatusEventHandler? HeadsetEvent
    {
        add
        {
            bool isFirst = headsetEvent is null;
            headsetEvent += value;
            if (isFirst && headsetEvent is not null)
                qsdk.SdkHeadsetRegisterReceiver(state => InnerTools.SafeInvoke(() => headsetEvent?.Invoke(state.status)));
        }
        remove
        {
            bool hadHandlers = headsetEvent is not null;
            headsetEvent -= value;
            if (hadHandlers && headsetEvent is null)
                qsdk.SdkHeadsetUnregisterReceiver();
        }
    }

    public NetworkState NetworkState => (NetworkState)qsdk.SdkFetchNetState();
    public bool Charging => qsdk.SdkIsCharging();

    /// <summary>Gets the battery level, from 0 to 1.</summary>
    public double Electricity => qsdk.SdkBatteryLevel();
    public bool HeadsetPlugging => qsdk.SdkIsHeadsetPlugged();

    /// <summary>
    /// Gets or sets the brightness, from 0 to 1. On a desktop, the value is only stored, and the screen does not change.
    /// </summary>
    public double ScreenBrightness
    {
        get => qsdk.SdkScreenBrightness();
        set => qsdk.SdkSetScreenBrightness(ValidateBrightness(value));
    }

    /// <inheritdoc cref="ScreenBrightness"/>
    public double CurrentWindowBrightness
    {
        get => qsdk.SdkCurrentWindowBrightness();
        set => qsdk.SdkSetCurrentWindowBrightness(ValidateBrightness(value));
    }

    public SystemScreenType ScreenType => (SystemScreenType)qsdk.SdkIsScreenAnomalous();

    static float ValidateBrightness(double value) =>
        value is >= 0.0 and <= 1.0
            ? (float)value
            : throw new ArgumentOutOfRangeException(nameof(value), value, "The brightness must be between 0 and 1.");
}
