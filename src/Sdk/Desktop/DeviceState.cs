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
    static readonly TimeSpan checkInterval = TimeSpan.FromSeconds(2);

    /// <summary>
    /// Words in the names of audio devices that identify headsets. The system provides no other information about the device
    /// type.
    /// </summary>
    static readonly string[] headsetWords = ["headphone", "headset", "earphone", "earbud", "airpods"];

    /// <summary>
    /// The power state, cached because reading a laptop's battery takes milliseconds and scripts may query it in every frame.
    /// </summary>
    static readonly CachedValue<(bool IsCharging, double Level)> powerState = new(ReadPower);

    double screenBrightness = 1.0;
    double windowBrightness = 1.0;
    CancellationTokenSource? batteryWatch;
    CancellationTokenSource? headsetWatch;

    [Answers("isCharging")]
    JsonNode IsCharging() => powerState.Value.IsCharging;

    [Answers("getBatteryLevel")]
    JsonNode GetBatteryLevel() => powerState.Value.Level;

    [Answers("batteryRegisterReceiver", Event = "batteryRegisterResult")]
    JsonObject WatchBattery() => StartWatching(ref batteryWatch, "batteryRegisterResult", () => ReadPower().IsCharging);

    [Answers("batteryUnregisterReciver", IsQueued = true)]
    void StopWatchingBattery() => batteryWatch?.Cancel();

    [Answers("isHeadsetPlugged")]
    JsonNode IsHeadsetPlugged() => HasHeadset();

    [Answers("headsetRegisterReceiver", Event = "headsetRegisterResult")]
    JsonObject WatchHeadset() => StartWatching(ref headsetWatch, "headsetRegisterResult", HasHeadset);

    [Answers("headsetUnregisterReciver", IsQueued = true)]
    void StopWatchingHeadset() => headsetWatch?.Cancel();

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

    static unsafe (bool IsCharging, double Level) ReadPower()
    {
        int percent;
        SDL.SDL_PowerState state = SDL_GetPowerInfo(null, &percent);
        return (
            state is not (SDL.SDL_PowerState.SDL_POWERSTATE_ON_BATTERY or SDL.SDL_PowerState.SDL_POWERSTATE_ERROR),
            percent < 0 ? 1.0 : percent / 100.0
        );
    }

    static bool HasHeadset() => headsetWords.Any(word => SoundDevice.name.Contains(word, StringComparison.OrdinalIgnoreCase));

    /// <summary>Returns the current state and starts to raise events when it changes.</summary>
    JsonObject StartWatching(ref CancellationTokenSource? cancellation, string target, Func<bool> getState)
    {
        cancellation?.Cancel();
        cancellation = new();
        bool state = getState();
        _ = WatchState(cancellation.Token, target, getState, state);
        return new() { ["status"] = state };
    }

    async Task WatchState(CancellationToken cancellationToken, string target, Func<bool> getState, bool reportedState)
    {
        while (!cancellationToken.IsCancellationRequested)
        {
            await Task.Delay(checkInterval, cancellationToken).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            bool state = await Task.Run(getState, CancellationToken.None);
            if (state == reportedState || cancellationToken.IsCancellationRequested)
                continue;
            reportedState = state;
            await Platform.Raise(target, new() { ["status"] = state });
        }
    }
}
