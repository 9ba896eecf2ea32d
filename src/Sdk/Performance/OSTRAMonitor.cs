using System.Collections;
using System.Diagnostics;
using Engine;

namespace QMSDK;

/// <summary>Tracks the scene that is being measured and notifies the performance monitor at the end of each frame.</summary>
public sealed class OSTRAMonitor : Component
{
    const string gameType = "game_scene";

    Routine? frameRoutine;
    string currentScene = "";
    long pauseTime;

    /// <summary>Starts to measure a scene. Ends the measurement of the previous scene if necessary.</summary>
    public void LogSceneStart(string sceneName)
    {
        LogSceneEnd(true);
        OSTRACXXBridge.LogSceneStart(gameType, sceneName);
        currentScene = sceneName;
        frameRoutine = StartRoutine(CountFrames());
        OSTRACXXBridge.LogSceneInfo(gameType, currentScene, "rom_size_avail");
    }

    public void LogSceneLoaded()
    {
        if (frameRoutine is not null)
            OSTRACXXBridge.LogSceneLoaded(gameType, currentScene);
    }

    public void LogSceneEnd(bool isUpload)
    {
        if (frameRoutine is null)
            return;
        frameRoutine.Stop();
        OSTRACXXBridge.LogSceneEnd(gameType, currentScene, isUpload);
        (currentScene, frameRoutine) = ("", null);
    }

    /// <summary>Excludes the time during which the window is minimized, because no frames are drawn.</summary>
    public override void OnApplicationPause(bool paused)
    {
        long now = Stopwatch.GetTimestamp();
        if (pauseTime != 0)
            OSTRACXXBridge.ExcludeTime(now - pauseTime);
        pauseTime = paused ? now : 0;
    }

    /// <summary>Ends the measurement of the current scene.</summary>
    public override void OnApplicationQuit()
    {
        OnApplicationPause(false);
        LogSceneEnd(true);
    }

    /// <summary>Adds information about the current scene. Does nothing if no scene is being measured.</summary>
    public void LogSceneInfo(string key, string value)
    {
        if (frameRoutine is not null)
            OSTRACXXBridge.LogSceneInfo(gameType, currentScene, key, value);
    }

    /// <inheritdoc cref="LogSceneInfo(string, string)"/>
    public void LogSceneInfo(string key, int value)
    {
        if (frameRoutine is not null)
            OSTRACXXBridge.LogSceneInfo(gameType, currentScene, key, value);
    }

    public static void LogGlobalInfo(string key, string value) => OSTRACXXBridge.LogGlobalInfo(gameType, key, value);

    public static void LogGlobalInfo(string key, int value) => OSTRACXXBridge.LogGlobalInfo(gameType, key, value);

    /// <summary>Logs a value that the performance monitor measures itself.</summary>
    public static void LogGlobalInfo(string key) => OSTRACXXBridge.LogGlobalInfo(gameType, key);

    static IEnumerator CountFrames()
    {
        while (true)
        {
            yield return Wait.EndOfFrame;
            OSTRACXXBridge.LogFrameEnd();
        }
    }
}
