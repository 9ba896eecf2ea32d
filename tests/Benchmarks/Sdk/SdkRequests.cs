using System.Diagnostics;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

namespace Benchmarks.Sdk;

/// <summary>What the publisher's services cost: at the client's start, and for each request.</summary>
public sealed class SdkRequests : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        GLog.Level = LogLevel.Error;
        // As in the client: this goes on while its window opens, and by then there are scene objects.
        DesktopUtils.Prepare().Wait();
        Loom.Initialize();
        long start = Stopwatch.GetTimestamp();
        bool started = false;
        GameSDK.Instance.Initialize(_ => started = true);
        double call = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        while (!started)
            Frame.Run(0.0);
        Report("the services start", call, "ms", 5);
        Report("until they are there, with the frames between", Stopwatch.GetElapsedTime(start).TotalMilliseconds, "ms");

        MainSDK sdk = QMSDKMgr.instance.SDK;
        int answers = 0;
        Report(
            "a request and its answer",
            Measure(
                () =>
                {
                    int before = answers;
                    sdk.SdkIsVerified(_ => answers++);
                    while (answers == before)
                        Frame.Run(0.0);
                },
                1000
            ).Nanoseconds / 1000,
            "µs",
            30
        );
        Report("a question", Measure(() => sdk.SdkGetChannel(), 1000).Nanoseconds / 1000, "µs", 30);
        Report("a frame without either", Measure(() => Frame.Run(0.0), 1000).Nanoseconds / 1000, "µs");
    }
}
