using System.Text.Json.Nodes;
using Engine;
using Engine.Sound;
using UNBridgeLib;
using static SDL.SDL3;

[assembly: Feature(typeof(Sdk.Desktop.DeviceState))]

namespace Sdk.Desktop;

/// <summary>Reports the state of battery, headset and screen. A computer without a battery counts as charging and full.</summary>
sealed class DeviceState : PlatformService
{
    static readonly TimeSpan pause = TimeSpan.FromSeconds(2);

    /// <summary>Words in device names that identify headsets. The system provides no other information about this.</summary>
    static readonly string[] headsets = ["headphone", "headset", "earphone", "earbud", "airpods"];

    /// <summary>
    /// The power state, cached because reading a laptop's battery takes milliseconds and scripts may query it in every frame.
    /// </summary>
    static readonly SlowReading<(bool Charges, double Level)> power = new(ReadPower);

    double screenBrightness = 1.0;
    double windowBrightness = 1.0;
    CancellationTokenSource? battery;
    CancellationTokenSource? headset;

    [Answers("isCharging")]
    JsonNode IsCharging() => power.Value.Charges;

    [Answers("getBatteryLevel")]
    JsonNode BatteryLevel() => power.Value.Level;

    [Answers("batteryRegisterReceiver", Event = "batteryRegisterResult")]
    JsonObject WatchBattery() => Watch(ref battery, "batteryRegisterResult", () => ReadPower().Charges);

    [Answers("batteryUnregisterReciver", InTurn = true)]
    void LeaveBattery() => battery?.Cancel();

    [Answers("isHeadsetPlugged")]
    JsonNode IsHeadsetPlugged() => HasHeadset();

    [Answers("headsetRegisterReceiver", Event = "headsetRegisterResult")]
    JsonObject WatchHeadset() => Watch(ref headset, "headsetRegisterResult", HasHeadset);

    [Answers("headsetUnregisterReciver", InTurn = true)]
    void LeaveHeadset() => headset?.Cancel();

    [Answers("getScreenIsAnomalous")]
    JsonNode IsScreenAnomalous() => 0;

    /// <summary>
    /// Stores the requested brightness, which the game can query. The brightness of the player's screen does not change.
    /// </summary>
    [Answers("setScreenBrightness")]
    void SetScreenBrightness(JsonObject param) => screenBrightness = DataUtils.GetDouble(param, "brightness");

    [Answers("getScreenBrightness")]
    JsonNode ScreenBrightness() => screenBrightness;

    [Answers("setCurrentWindowBrightness")]
    void SetWindowBrightness(JsonObject param) => windowBrightness = DataUtils.GetDouble(param, "brightness");

    [Answers("getCurrentWindowBrightness")]
    JsonNode WindowBrightness() => windowBrightness;

    static unsafe (bool Charges, double Level) ReadPower()
    {
        int percent;
        SDL.SDL_PowerState state = SDL_GetPowerInfo(null, &percent);
        return (
            state is not (SDL.SDL_PowerState.SDL_POWERSTATE_ON_BATTERY or SDL.SDL_PowerState.SDL_POWERSTATE_ERROR),
            percent < 0 ? 1.0 : percent / 100.0
        );
    }

    static bool HasHeadset() => headsets.Any(word => SoundDevice.name.Contains(word, StringComparison.OrdinalIgnoreCase));

    /// <summary>Returns the current state and starts to raise events when it changes.</summary>
    JsonObject Watch(ref CancellationTokenSource? watching, string target, Func<bool> isOn)
    {
        watching?.Cancel();
        watching = new();
        bool state = isOn();
        _ = Look(watching.Token, target, isOn, state);
        return new() { ["status"] = state };
    }

    async Task Look(CancellationToken end, string target, Func<bool> isOn, bool told)
    {
        while (!end.IsCancellationRequested)
        {
            await Task.Delay(pause, end).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            bool state = await Task.Run(isOn, CancellationToken.None);
            if (state == told || end.IsCancellationRequested)
                continue;
            told = state;
            await Platform.Raise(target, new() { ["status"] = state });
        }
    }
}
