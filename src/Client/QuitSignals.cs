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
    static readonly TimeSpan gracePeriod = TimeSpan.FromSeconds(10);

    /// <summary>The time limit for the final report, because logging may also be blocked.</summary>
    static readonly TimeSpan reportTimeout = TimeSpan.FromSeconds(5);

    /// <summary>The Linux signal numbers, which scripts use. Those of <see cref="PosixSignal"/> are different.</summary>
    const int Interrupt = 2;
    const int Terminate = 15;

    /// <summary>
    /// The time in which two signals count as one. Programs such as "timeout" send a signal to the process and to its group, so
    /// that it arrives twice.
    /// </summary>
    static readonly TimeSpan duplicateInterval = TimeSpan.FromSeconds(0.25);

    /// <summary>The time of the first signal, or 0 if there was none.</summary>
    static long firstSignalTime;

    /// <summary>
    /// Gets whether the client must continue after its terminal has closed. This is the case if it was started with "nohup",
    /// which disables the signal SIGHUP.
    /// </summary>
    public static bool IgnoresHangup
    {
        get
        {
            const string IgnoredSignals = "SigIgn:";
            string mask = File.ReadLines("/proc/self/status")
                .First(line => line.StartsWith(IgnoredSignals, StringComparison.Ordinal));
            return (Convert.ToUInt64(mask[IgnoredSignals.Length..].Trim(), 16) & 1) != 0;
        }
    }

    public static void Handle(PosixSignalContext signal)
    {
        signal.Cancel = true;
        int exitCode = 128 + (signal.Signal == PosixSignal.SIGINT ? Interrupt : Terminate);
        long now = Stopwatch.GetTimestamp();
        long previous = Interlocked.CompareExchange(ref firstSignalTime, now, 0);
        if (previous != 0)
        {
            if (Stopwatch.GetElapsedTime(previous, now) > duplicateInterval)
                ForceExit(exitCode);
            return;
        }
        Restart.Cancel();
        Application.Quit();
        Run(() =>
        {
            Thread.Sleep(gracePeriod);
            ForceExit(exitCode);
        });
    }

    /// <summary>
    /// Prevents scripts from handling the signals of this class and of the .NET runtime. Some Python libraries replace the
    /// handlers, and the client could then no longer be ended.
    /// </summary>
    public static void ProtectFromScripts()
    {
        using var signals = PyObject.Import("_signal");
        PyObject setHandler = signals.Get("signal");
        signals.Set(
            "signal",
            PyClosure.Of<int, PyObject, PyObject?>(
                (signal, handler) =>
                    signal is Interrupt or Terminate || RuntimeSignals.Contains(signal)
                        ? null
                        : setHandler.CallMethod<PyObject>("__call__", signal, handler)
            )
        );
    }

    static void ForceExit(int exitCode)
    {
        Run(Report).Join(reportTimeout);
        _exit(exitCode);
    }

    static void Report()
    {
        string text = "The client does not respond and is terminated.";
        if (ScriptCallStack.Dump() is { } calls)
            text += $" Its scripts: {calls}";
        XLog.Critical(text);
        LogManager.ReportPendingErrors();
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
