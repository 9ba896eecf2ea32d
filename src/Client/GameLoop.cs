using System.Diagnostics;
using Engine;
using Engine.Platform;
using static SDL.SDL3;

namespace Client;

/// <summary>Runs frames until the program ends. No frames run while the program is paused.</summary>
sealed class GameLoop(Window window)
{
    const int PausedPollInterval = 100;

    long nextFrameTime = Stopwatch.GetTimestamp();
    bool isPaused;

    /// <summary>
    /// Runs the loop and returns the exit code of the program. If a number of frames is given, the program ends after them.
    /// </summary>
    public int Run(int? frames)
    {
        window.CloseRequested += () => Application.Quit();
        while (Application.exitCode is null)
        {
            window.PollEvents(isPaused);
            if (UpdatePaused())
            {
                window.ShowFrame();
                window.WaitForEvent(PausedPollInterval);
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

    /// <summary>
    /// Updates and returns whether the program is paused. Components are notified when it is paused or resumed. After the
    /// computer has slept, they are notified of both.
    /// </summary>
    bool UpdatePaused()
    {
        bool shouldPause = window.IsMinimized || !Application.runInBackground && !window.IsFocused;
        if (shouldPause != isPaused)
            Frame.Pause(isPaused = shouldPause);
        else if (!isPaused && SystemSleep.HasOccurred())
        {
            Frame.Pause(true);
            Frame.Pause(false);
        }
        return isPaused;
    }

    /// <summary>
    /// Waits until the next frame is due according to the target frame rate. After a slow frame, the following frames are not
    /// shortened to catch up.
    /// </summary>
    void WaitForNextFrame()
    {
        long now = Stopwatch.GetTimestamp();
        if (Application.targetFrameRate > 0)
            nextFrameTime += Stopwatch.Frequency / Application.targetFrameRate;
        if (Application.targetFrameRate <= 0 || nextFrameTime <= now)
        {
            nextFrameTime = now;
            return;
        }
        window.ShowFrame();
        now = Stopwatch.GetTimestamp();
        if (nextFrameTime > now)
            SDL_DelayPrecise((ulong)Stopwatch.GetElapsedTime(now, nextFrameTime).TotalNanoseconds);
    }
}
