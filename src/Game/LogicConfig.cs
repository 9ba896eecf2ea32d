using Ambrix.AssetBundles;
using Engine;
using ScriptHost;
using VOSKKaldor;

namespace Ambrix;

/// <summary>
/// Calls the update function of the game's scripts in each frame. The reported logic time does not include pauses. Times are
/// stored as double, because float values would become too inaccurate after some hours.
/// </summary>
[ScriptApi]
public static class LogicConfig
{
    const double MillisecondsPerSecond = 1000;

    /// <summary>
    /// Gets or sets the function that is called in each frame. It receives the scaled frame time, the unscaled frame time and the
    /// logic time, all in milliseconds.
    /// </summary>
    public static Action<uint, uint, uint>? LogicTick { get; set; }

    /// <summary>Gets or sets the function that is called when the game ends, while scripts are still running.</summary>
    public static Action? LogicDestroy { get; set; }

    /// <summary>
    /// Gets or sets the function that is called with True when the game is paused, and with False when it continues.
    /// </summary>
    public static Action<bool>? LogicPause { get; set; }

    /// <summary>Gets the total duration of all completed pauses in seconds.</summary>
    public static double time_offset { get; private set; }

    /// <summary>Gets the start time of the current pause in seconds, or 0 if the game is not paused.</summary>
    public static double last_pause_time { get; private set; }

    public static bool InEditor => false;

    /// <summary>Gets the speed factor of battles; 1 is normal speed.</summary>
    [NoVAzaviz]
    public static float combat_speed { get; private set; } = 1f;

    /// <summary>
    /// Gets <see cref="combat_speed"/>, or 1 if battles are stopped. Used for animations that keep their initial speed and
    /// would never end with a speed of 0.
    /// </summary>
    internal static float NonZeroCombatSpeed => combat_speed > 0f ? combat_speed : 1f;

    /// <summary>Gets the real time at the start of the frame in seconds, including pauses.</summary>
    static double Now => Time.unscaledTime + Time.pausedTime;

    static bool inPause;

    /// <summary>The fractions of a millisecond that were not reported in previous frames.</summary>
    static double frameRemainder,
        unscaledRemainder;

    public static void OnUpdate()
    {
        if (HotFix.Replaces(16))
            return;
        if (inPause)
        {
            inPause = false;
            time_offset += Now - last_pause_time;
            last_pause_time = 0;
        }
        LogicTick?.Invoke(
            ToMilliseconds(Time.deltaTime, ref frameRemainder),
            ToMilliseconds(Time.unscaledDeltaTime, ref unscaledRemainder),
            (uint)((Now - time_offset) * MillisecondsPerSecond)
        );
    }

    /// <summary>
    /// Converts a frame time to milliseconds. The fraction is added to the next frame, because scripts add up the frame times.
    /// </summary>
    static uint ToMilliseconds(float seconds, ref double remainder)
    {
        double milliseconds = seconds * MillisecondsPerSecond + remainder;
        remainder = milliseconds - Math.Floor(milliseconds);
        return (uint)milliseconds;
    }

    public static void OnDestroy()
    {
        if (HotFix.Replaces(17))
            return;
        LogicDestroy?.Invoke();
    }

    /// <summary>
    /// Notifies scripts of the start or the end of a pause. After a pause, the logic time continues in the next frame.
    /// </summary>
    [NoVAzaviz]
    public static void OnPause(bool pauseStatus)
    {
        if (HotFix.Replaces(19, pauseStatus))
            return;
        if (pauseStatus)
        {
            last_pause_time = Now;
            inPause = true;
        }
        LogicPause?.Invoke(pauseStatus);
    }

    public static void SetCombatSpeed(float speed)
    {
        if (HotFix.Replaces(20, speed))
            return;
        combat_speed = speed;
    }

    /// <summary>Returns true. Scripts can replace this method with a hot fix.</summary>
    public static bool CheckProcess()
    {
        if (HotFix.Replaces(882, out bool result))
            return result;
        return true;
    }

    /// <summary>
    /// Returns null. During development, scripts can replace this method with a hot fix that loads assets from a project
    /// directory.
    /// </summary>
    public static Engine.Object? EditorLoadAsset(string name, Type assetType)
    {
        if (HotFix.Replaces(18, out Engine.Object? result, name, assetType))
            return result;
        return null;
    }

    /// <summary>Sets whether a downloader writes packages to a virtual file system or to normal files.</summary>
    public static void SetDownloaderVFS(KaldorDownloaderWrapper wrapper, CppVirtualFileSystem? vfs, bool use)
    {
        if (HotFix.Replaces(15, wrapper, vfs, use))
            return;
        wrapper.downloader?.SetFileSystem(use ? vfs : null);
    }

    /// <summary>Writes a log message if the method is not replaced. Used to test hot fixes.</summary>
    public static void VAzavizInjectTest()
    {
        if (HotFix.Replaces(21))
            return;
        XLog.Info("VAzavizInjectTest was called and is not replaced by a hot fix.");
    }

    /// <inheritdoc cref="VAzavizInjectTest"/>
    public static void VAzavizInjectTestAndroid()
    {
        if (HotFix.Replaces(22))
            return;
        XLog.Info("VAzavizInjectTestAndroid was called and is not replaced by a hot fix.");
    }
}
