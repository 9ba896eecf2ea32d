using System.Collections;
using System.Diagnostics;
using Engine;

namespace QMSDK;

/// <summary>Knows which scene is being measured, and tells the monitor of the end of each of its frames.</summary>
public sealed class OSTRAMonitor : Component
{
    const string gameType = "game_scene";

    Routine? frameRoutine;
    string currentScene = "";
    long pausedAt;

    /// <summary>Ends the scene before, if that is still open.</summary>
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

    /// <summary>While the window is minimised no frame passes, and none has to be long for it.</summary>
    public override void OnApplicationPause(bool paused)
    {
        long now = Stopwatch.GetTimestamp();
        if (pausedAt != 0)
            OSTRACXXBridge.LeaveOut(now - pausedAt);
        pausedAt = paused ? now : 0;
    }

    /// <summary>Who quits leaves the scene that he is in.</summary>
    public override void OnApplicationQuit()
    {
        OnApplicationPause(false);
        LogSceneEnd(true);
    }

    /// <summary>Outside of a scene there is nothing to say about it.</summary>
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

    /// <summary>What the monitor measures itself.</summary>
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
