/*
 * Logs the same error 10,000 times across 60 frames and separates the time of the log calls from
 * that of the frames that process them. Run starts the logging and the SDK, warms up with an empty
 * and a full pass, and then measures a full pass. A last empty pass gives the cost of the frames
 * themselves, which is subtracted.
 */
using System.Diagnostics;
using Ambrix;
using Engine;
using QSDK;
using VoskEngine;

namespace Benchmarks.DebugTools;

/// <summary>Measures the cost of an error that repeats: 10,000 identical errors in 60 frames.</summary>
public sealed class ErrorFlood : Benchmark
{
    const int Frames = 60;
    const int Errors = 10000;

    public override void Run()
    {
        MainThread.Claim();
        GLog.Level = LogLevel.Error;
        LogManager.Start();
        GameSDK.Instance.Initialize(null);
        // The initialization is awaited by running frames, not by sleeping.
        while (!QSDKWrapper.IsQsdkInit())
            Frame.Run(0.0);
        RunFrames(0);
        RunFrames(Errors);
        // Gives other threads time to finish work of the warm-up, which would otherwise count as
        // CPU time of the measured pass.
        Thread.Sleep(100);
        var process = Process.GetCurrentProcess();
        TimeSpan before = process.TotalProcessorTime;
        var (logging, reporting) = RunFrames(Errors);
        process.Refresh();
        double processor = (process.TotalProcessorTime - before).TotalMilliseconds;
        double empty = RunFrames(0).Reporting;
        Report("time to log an error, main thread", logging * 1000 / Errors, "µs");
        Report($"time to report {Errors:N0} errors, main thread", reporting - empty, "ms", 10);
        Report($"CPU time to log and report {Errors:N0} errors, all threads", processor, "ms");
    }

    static (double Logging, double Reporting) RunFrames(int errors)
    {
        long logging = 0;
        long reporting = 0;
        for (int frame = 0; frame < Frames; frame++)
        {
            long start = Stopwatch.GetTimestamp();
            // The integer bounds of neighboring frames meet, so no error is lost to rounding:
            // frame 0 logs 0 to 165, frame 1 logs 166 to 332.
            for (int i = errors * frame / Frames; i < errors * (frame + 1) / Frames; i++)
                XLog.Error("the bridge is out");
            long logged = Stopwatch.GetTimestamp();
            Frame.Run(0.0);
            logging += logged - start;
            reporting += Stopwatch.GetTimestamp() - logged;
        }
        return (logging * 1000.0 / Stopwatch.Frequency, reporting * 1000.0 / Stopwatch.Frequency);
    }
}
