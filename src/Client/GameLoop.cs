using System.Diagnostics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Platform;
using static SDL.SDL3;

namespace Client;

/// <summary>Runs frames until the program is to end. While it is paused no frame passes.</summary>
sealed class GameLoop(Window window)
{
    const int PausedWait = 100;

    long due = Stopwatch.GetTimestamp();

    /// <summary>Returns the program's exit code. With a number of frames it ends after so many of them.</summary>
    public int Run(int? frames)
    {
        window.CloseRequested += () => Application.Quit();
        using var terminated = PosixSignalRegistration.Create(PosixSignal.SIGTERM, QuitInOrder);
        using var interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, QuitInOrder);
        bool paused = false;
        while (Application.exitCode == null)
        {
            window.PollEvents();
            bool pause = window.Minimized || !Application.runInBackground && !window.Focused;
            if (pause != paused)
                Frame.Pause(paused = pause);
            if (paused)
            {
                window.WaitForEvent(PausedWait);
                continue;
            }
            Frame.Run();
            if (--frames == 0)
                Application.Quit();
            WaitForNextFrame();
        }
        Frame.End();
        return Application.exitCode.Value;
    }

    static void QuitInOrder(PosixSignalContext signal)
    {
        signal.Cancel = true;
        Application.Quit();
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
