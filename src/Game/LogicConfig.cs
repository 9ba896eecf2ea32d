using Ambrix.AssetBundles;
using Engine;
using ScriptHost;
using VOSKKaldor;

namespace Ambrix;

/// <summary>
/// The heartbeat of the game's scripts: each frame it calls their tick with the time, in which pauses of the program do not count.
/// Sums are kept in doubles, so that a frame can still be told from the next after days of play.
/// </summary>
[ScriptApi]
public static class LogicConfig
{
    const double Milliseconds = 1000;

    /// <summary>
    /// Called each frame with the length of the frame, its length without regard to the speed of the game, and the time of the
    /// logic clock, all in milliseconds.
    /// </summary>
    public static Action<uint, uint, uint>? LogicTick { get; set; }

    /// <summary>Called when the game ends, while scripts still run.</summary>
    public static Action? LogicDestroy { get; set; }

    /// <summary>Called with True when the program is paused and with False when it goes on.</summary>
    public static Action<bool>? LogicPause { get; set; }

    /// <summary>The seconds that the program has been paused.</summary>
    public static double time_offset { get; private set; }

    /// <summary>When the pause began that is not accounted for yet, by the same clock.</summary>
    public static double last_pause_time { get; private set; }

    public static bool InEditor => false;

    /// <summary>How fast fights are shown.</summary>
    [NoVAzaviz]
    public static float combat_speed { get; private set; } = 1f;

    /// <summary>The same for what keeps the speed with which it begins. If the fight stands still just then, it must end all the same.</summary>
    internal static float SpeedToKeep => combat_speed > 0f ? combat_speed : 1f;

    /// <summary>The clock on the wall as of the beginning of the frame.</summary>
    static double Now => Time.unscaledTime + Time.pausedTime;

    static bool inPause;

    /// <summary>What the whole milliseconds of the frames have left out so far.</summary>
    static double frameRest,
        unscaledRest;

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
            Whole(Time.deltaTime, ref frameRest),
            Whole(Time.unscaledDeltaTime, ref unscaledRest),
            (uint)((Now - time_offset) * Milliseconds)
        );
    }

    /// <summary>Scripts add the lengths of frames up, so what one leaves out comes with the next.</summary>
    static uint Whole(float seconds, ref double rest)
    {
        double length = seconds * Milliseconds + rest;
        rest = length - Math.Floor(length);
        return (uint)length;
    }

    public static void OnDestroy()
    {
        if (HotFix.Replaces(17))
            return;
        LogicDestroy?.Invoke();
    }

    /// <summary>The clock itself goes on with the first frame after a pause, which ends it.</summary>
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

    /// <summary>For scripts that have a reason to keep the game from going on.</summary>
    public static bool CheckProcess()
    {
        if (HotFix.Replaces(882, out bool result))
            return result;
        return true;
    }

    /// <summary>For scripts that load assets from a project folder while the game is being made.</summary>
    public static Engine.Object? EditorLoadAsset(string name, Type assetType)
    {
        if (HotFix.Replaces(18, out Engine.Object? result, name, assetType))
            return result;
        return null;
    }

    /// <summary>Has a package downloaded into a store, or into plain files again.</summary>
    public static void SetDownloaderVFS(KaldorDownloaderWrapper wrapper, CppVirtualFileSystem? vfs, bool use)
    {
        if (HotFix.Replaces(15, wrapper, vfs, use))
            return;
        wrapper.downloader?.SetFileSystem(use ? vfs : null);
    }

    /// <summary>Shows in the log whether a replacement of this method works.</summary>
    public static void VAzavizInjectTest()
    {
        if (HotFix.Replaces(21))
            return;
        XLog.Info("VAzavizInjectTest runs its own body.");
    }

    /// <inheritdoc cref="VAzavizInjectTest"/>
    public static void VAzavizInjectTestAndroid()
    {
        if (HotFix.Replaces(22))
            return;
        XLog.Info("VAzavizInjectTestAndroid runs its own body.");
    }
}
