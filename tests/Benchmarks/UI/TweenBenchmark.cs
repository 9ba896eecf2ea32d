/*
 * Starts each tween on an object of its own and then calls UpdateTween directly, without frames,
 * so that only the tween system is timed.
 */
using Engine;
using VoskEngine;

namespace Benchmarks.UI;

/// <summary>Measures the update of many tweens that scripts have started.</summary>
sealed class TweenBenchmark : Benchmark
{
    const int Tweens = 10_000;

    public override void Run()
    {
        MainThread.Claim();
        for (int i = 0; i < Tweens; i++)
            VoskTween.DoMoveLocalPos(new SceneObject("moved").transform, Vector3.one, 1e6f);
        // Keeps the work of the first update out of the measurement.
        VoskTween.UpdateTween();
        (double time, double bytes) = Measure(VoskTween.UpdateTween, callsPerRound: 20);
        Report($"update time of {Tweens:N0} tweens", time / 1e6, "ms", 1);
        Report("    managed memory", bytes, "bytes per frame", 0);
    }
}
