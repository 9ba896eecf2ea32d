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
/// Ctrl-C, or a session or terminal that closes. The first signal asks the client to quit in order. At the second one, or when it has not
/// ended some seconds later, the process ends, whatever its scripts do.
/// </summary>
static partial class QuitSignals
{
    static readonly TimeSpan patience = TimeSpan.FromSeconds(10);

    /// <summary>The log may hang, too.</summary>
    static readonly TimeSpan longestReport = TimeSpan.FromSeconds(5);

    /// <summary>The numbers that scripts know them by.</summary>
    const int Interrupt = 2;
    const int Terminate = 15;

    /// <summary>Programs such as "timeout" send their one signal to the process and to its group, so that it arrives twice.</summary>
    static readonly TimeSpan sameMoment = TimeSpan.FromSeconds(0.25);

    /// <summary>When the first signal came; 0 before.</summary>
    static long first;

    /// <summary>Whoever starts the client with "nohup" wants that: the signal that the terminal closes is switched off then.</summary>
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
    /// Scripts may handle all signals but these and those of .NET. Libraries like to take them, too, and then nobody could end the client any
    /// more.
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
        string text = "The client does not end, so it is broken off.";
        if (HungScripts.Describe() is { } calls)
            text += $" Its scripts: {calls}";
        XLog.Critical(text);
        LogManager.ReportRest();
        Console.Error.WriteLine(text);
    }

    /// <summary>On a thread of its own: the pool's may all be busy.</summary>
    static Thread Run(Action action)
    {
        var thread = new Thread(() => action()) { IsBackground = true };
        thread.Start();
        return thread;
    }

    [LibraryImport("libc")]
    private static partial void _exit(int code);
}
