/*
 * Starts the services through GameSDK and then times a request with a callback, a synchronous call
 * and an idle frame. Callbacks are awaited by running frames on this thread, so a response's time
 * includes the frames that pass until it arrives.
 */
using System.Diagnostics;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

namespace Benchmarks.Sdk;

/// <summary>Measures the start of the publisher's services and their requests.</summary>
public sealed class SdkRequests : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        GLog.Level = LogLevel.Error;
        // The client does this, too, while its window opens. Scene objects exist by then.
        DesktopUtils.Prepare().Wait();
        Loom.Initialize();
        long start = Stopwatch.GetTimestamp();
        bool started = false;
        GameSDK.Instance.Initialize(_ => started = true);
        // Taken before any frame runs, so it covers only the part of Initialize that blocks the
        // caller.
        double startTime = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        while (!started)
            Frame.Run(0.0);
        Report("main thread time to start the services", startTime, "ms", 5);
        Report("time until the services are available", Stopwatch.GetElapsedTime(start).TotalMilliseconds, "ms");

        MainSDK sdk = QMSDKMgr.instance.SDK;
        int responses = 0;
        Report(
            "time from a request to its response",
            Measure(
                () =>
                {
                    // Comparing with the earlier count makes each call wait for one more response
                    // before the next request is sent.
                    int previousResponses = responses;
                    sdk.SdkIsVerified(_ => responses++);
                    while (responses == previousResponses)
                        Frame.Run(0.0);
                },
                1000
            ).Nanoseconds / 1000,
            "µs",
            30
        );
        Report("time of a synchronous request", Measure(() => sdk.SdkGetChannel(), 1000).Nanoseconds / 1000, "µs", 30);
        Report("time of a frame without requests", Measure(() => Frame.Run(0.0), 1000).Nanoseconds / 1000, "µs");
    }
}
