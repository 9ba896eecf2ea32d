/*
 * Times a plain frame first and then repeats the measurement with the display, with a recording
 * and with both stopped. Each report is the difference from the plain frame.
 */
using Engine;
using VoskEngine;

namespace Benchmarks.DebugTools;

/// <summary>Measures how much time the performance display and performance recordings add to a frame.</summary>
public sealed class FrameReadings : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        const double Length = 1.0 / 60;
        double Measured() => Measure(() => Frame.Run(Length), 600).Nanoseconds / 1e6;
        double before = Measured();
        var figures = PerfStat.GetInstance();
        Report("additional frame time with the performance display", Measured() - before, "ms", 0.05);
        figures.enabled = false;
        // The same call starts and stops a recording, so the second call below is needed before
        // the last measurement.
        AutoPerf.ToggleAutoProfile();
        Report("additional frame time during a recording", Measured() - before, "ms", 0.05);
        AutoPerf.ToggleAutoProfile();
        Report("additional frame time after both are stopped", Measured() - before, "ms", 0.001);
    }
}
