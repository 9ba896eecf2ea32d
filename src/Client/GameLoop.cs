using System.Diagnostics;
using Engine;
using Engine.Platform;
using static SDL.SDL3;

namespace Client;

/// <summary>Runs frames until the program is to end. While it is paused no frame passes.</summary>
sealed class GameLoop(Window window)
{
    const int PausedWait = 100;

    long due = Stopwatch.GetTimestamp();
    bool paused;

    /// <summary>Returns the program's exit code. With a number of frames it ends after so many of them.</summary>
    public int Run(int? frames)
    {
        window.CloseRequested += () => Application.Quit();
        while (Application.exitCode is null)
        {
            window.PollEvents(paused);
            if (IsPaused())
            {
                window.WaitForEvent(PausedWait);
                continue;
            }
            Frame.Run();
            if (--frames == 0 && Application.exitCode is null)
                Application.Quit();
            WaitForNextFrame();
        }
        Frame.End();
        return Application.exitCode.Value;
    }

    /// <summary>Looks whether the program is paused now, and tells the components when that has changed.</summary>
    bool IsPaused()
    {
        bool pause = window.Minimized || !Application.runInBackground && !window.Focused;
        if (pause != paused)
            Frame.Pause(paused = pause);
        else if (!paused && SystemSleep.HasPassed())
        {
            Frame.Pause(true);
            Frame.Pause(false);
        }
        return paused;
    }

    /// <summary>Keeps to the target frame rate. After a slow frame the next ones are as long as ever, not shorter.</summary>
    void WaitForNextFrame()
    {
        long now = Stopwatch.GetTimestamp();
        if (Application.targetFrameRate > 0)
            due += Stopwatch.Frequency / Application.targetFrameRate;
        if (Application.targetFrameRate > 0 && due > now)
            SDL_DelayPrecise((ulong)Stopwatch.GetElapsedTime(now, due).TotalNanoseconds);
        else
            due = now;
    }
}
