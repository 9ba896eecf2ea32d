/*
 * Measures what 10,000 equal errors cost the main thread and the whole process. RunFrames spreads
 * them over 60 frames and returns two sums in milliseconds, one for the log calls and one for
 * Frame.Run. Run calls it for a warm-up, for the measurement between two readings of the CPU time,
 * and finally without errors as a baseline.
 */
using System.Diagnostics;
using Ambrix;
using Engine;
using QSDK;
using VoskEngine;

namespace Benchmarks.DebugTools;

/// <summary>Measures the cost of an error that repeats: 10,000 identical errors in 60 frames.</summary>
public sealed class RepeatedErrors : Benchmark
{
    const int Frames = 60;
    const int Errors = 10000;

    public override void Run()
    {
        MainThread.Claim();
        GLog.Level = LogLevel.Error;
        LogManager.Start();
        GameSDK.Instance.Initialize(null);
        while (!QSDKWrapper.IsQsdkInit())
            Frame.Run(0.0);
        RunFrames(0);
        RunFrames(Errors);
        Thread.Sleep(100);
        var process = Process.GetCurrentProcess();
        TimeSpan before = process.TotalProcessorTime;
        var (loggingTime, reportingTime) = RunFrames(Errors);
        // Discards values that the Process object may have cached, so that the next line reads the
        // current CPU time.
        process.Refresh();
        double cpuTime = (process.TotalProcessorTime - before).TotalMilliseconds;
        double emptyFrameTime = RunFrames(0).Reporting;
        // Converts milliseconds for all errors to microseconds for one: 50 ms would be 5 µs.
        Report("time to log an error, main thread", loggingTime * 1000 / Errors, "µs");
        Report($"time to report {Errors:N0} errors, main thread", reportingTime - emptyFrameTime, "ms", 10);
        Report($"CPU time to log and report {Errors:N0} errors, all threads", cpuTime, "ms");
    }

    static (double Logging, double Reporting) RunFrames(int errors)
    {
        long loggingTicks = 0;
        long reportingTicks = 0;
        for (int frame = 0; frame < Frames; frame++)
        {
            long start = Stopwatch.GetTimestamp();
            // Each frame continues where the previous one ended, and the last bound is exactly the
            // number of errors. With 0 errors the loop is empty and only the frame is timed.
            for (int i = errors * frame / Frames; i < errors * (frame + 1) / Frames; i++)
                XLog.Error("the bridge is out");
            long loggingEnd = Stopwatch.GetTimestamp();
            Frame.Run(0.0);
            loggingTicks += loggingEnd - start;
            reportingTicks += Stopwatch.GetTimestamp() - loggingEnd;
        }
        return (loggingTicks * 1000.0 / Stopwatch.Frequency, reportingTicks * 1000.0 / Stopwatch.Frequency);
    }
}
