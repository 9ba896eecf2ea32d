using System.Diagnostics;
using System.Runtime.InteropServices;
using Ambrix;
using Engine;
using Engine.Platform;
using Interpreter.Binding;
using Interpreter.Runtime;
using VoskEngine;

namespace Client;

/// <summary>
/// Handles the signals that end the client: Ctrl+C, and the end of the session or terminal. The first signal requests a normal
/// end. If there is a second signal or the client has not ended after some seconds, the process is terminated, even if scripts
/// are still running.
/// </summary>
static partial class QuitSignals
{
    static readonly TimeSpan patience = TimeSpan.FromSeconds(10);

    /// <summary>The time limit for the final report, because logging may also be blocked.</summary>
    static readonly TimeSpan longestReport = TimeSpan.FromSeconds(5);

    /// <summary>The signal numbers that scripts use.</summary>
    const int Interrupt = 2;
    const int Terminate = 15;

    /// <summary>
    /// The time in which two signals count as one. Programs such as "timeout" send a signal to the process and to its group, so
    /// that it arrives twice.
    /// </summary>
    static readonly TimeSpan sameMoment = TimeSpan.FromSeconds(0.25);

    /// <summary>The time of the first signal, or 0 if there was none.</summary>
    static long first;

    /// <summary>
    /// Gets whether the client must continue after its terminal has closed. This is the case if it was started with "nohup",
    /// which disables the signal SIGHUP.
    /// </summary>
    public static bool IsToOutliveTerminal
    {
        get
        {
            const string SwitchedOff = "SigIgn:";
            string signals = File.ReadLines("/proc/self/status")
                .First(line => line.StartsWith(SwitchedOff, StringComparison.Ordinal));
            return (Convert.ToUInt64(signals[SwitchedOff.Length..].Trim(), 16) & 1) != 0;
        }
    }

    public static void Receive(PosixSignalContext signal)
    {
        signal.Cancel = true;
        int exitCode = 128 + (signal.Signal == PosixSignal.SIGINT ? Interrupt : Terminate);
        long now = Stopwatch.GetTimestamp();
        long before = Interlocked.CompareExchange(ref first, now, 0);
        if (before != 0)
        {
            if (Stopwatch.GetElapsedTime(before, now) > sameMoment)
                BreakOff(exitCode);
            return;
        }
        Restart.Cancel();
        Application.Quit();
        Run(() =>
        {
            Thread.Sleep(patience);
            BreakOff(exitCode);
        });
    }

    /// <summary>
    /// Prevents scripts from handling the signals of this class and of the .NET runtime. Some Python libraries replace the
    /// handlers, and the client could then no longer be ended.
    /// </summary>
    public static void KeepFromScripts()
    {
        using var signals = PyObject.Import("_signal");
        PyObject handle = signals.Get("signal");
        signals.Set(
            "signal",
            PyClosure.Of<int, PyObject, PyObject?>(
                (signal, handler) =>
                    signal is Interrupt or Terminate || RuntimeSignals.Include(signal)
                        ? null
                        : handle.CallMethod<PyObject>("__call__", signal, handler)
            )
        );
    }

    static void BreakOff(int exitCode)
    {
        Run(Report).Join(longestReport);
        _exit(exitCode);
    }

    static void Report()
    {
        string text = "The client does not respond and is terminated.";
        if (HungScripts.Describe() is { } calls)
            text += $" Its scripts: {calls}";
        XLog.Critical(text);
        LogManager.ReportRest();
        Console.Error.WriteLine(text);
    }

    /// <summary>Runs an action on a new thread, because all threads of the thread pool may be blocked.</summary>
    static Thread Run(Action action)
    {
        var thread = new Thread(() => action()) { IsBackground = true };
        thread.Start();
        return thread;
    }

    [LibraryImport("libc")]
    private static partial void _exit(int code);
}
