using Engine;
using VoskEngine;

namespace Benchmarks.DebugTools;

/// <summary>What figures and recordings add to a frame.</summary>
public sealed class FrameReadings : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        const double Length = 1.0 / 60;
        double Measured() => Measure(() => Frame.Run(Length), 600).Nanoseconds / 1e6;
        double before = Measured();
        var figures = PerfStat.GetInstance();
        Report("figures on the screen, a frame", Measured() - before, "ms", 0.05);
        figures.enabled = false;
        AutoPerf.ToggleAutoProfile();
        Report("a recording, a frame", Measured() - before, "ms", 0.05);
        AutoPerf.ToggleAutoProfile();
        Report("neither", Measured() - before, "ms", 0.001);
    }
}
