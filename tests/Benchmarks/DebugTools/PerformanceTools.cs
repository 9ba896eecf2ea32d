/*
 * Compares the median time of a frame in four states: before any tool is used, with the display,
 * during a recording, and after both have ended. The first state is the baseline for the other
 * three.
 */
using Engine;
using VoskEngine;

namespace Benchmarks.DebugTools;

/// <summary>Measures how much time the performance display and performance recordings add to a frame.</summary>
public sealed class PerformanceTools : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        const double FrameLength = 1.0 / 60;
        double MeasureFrame() => Measure(() => Frame.Run(FrameLength), 600).Nanoseconds / 1e6;
        double before = MeasureFrame();
        var display = PerfStat.GetInstance();
        Report("additional frame time with the performance display", MeasureFrame() - before, "ms", 0.05);
        // Turned off before the recording starts, so that the next difference contains only the
        // cost of the recording.
        display.enabled = false;
        AutoPerf.ToggleAutoProfile();
        Report("additional frame time during a recording", MeasureFrame() - before, "ms", 0.05);
        AutoPerf.ToggleAutoProfile();
        Report("additional frame time after both are stopped", MeasureFrame() - before, "ms", 0.001);
    }
}
