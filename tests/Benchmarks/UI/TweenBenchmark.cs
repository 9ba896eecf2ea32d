using Engine;
using VoskEngine;

namespace Benchmarks.UI;

/// <summary>What many tweens cost in a frame.</summary>
sealed class TweenBenchmark : Benchmark
{
    const int Tweens = 10_000;

    public override void Run()
    {
        MainThread.Claim();
        for (int i = 0; i < Tweens; i++)
            VoskTween.DoMoveLocalPos(new SceneObject("moved").transform, Vector3.one, 1e6f);
        VoskTween.UpdateTween();
        (double time, double bytes) = Measure(VoskTween.UpdateTween, callsPerRound: 20);
        Report($"{Tweens:N0} tweens move transforms", time / 1e6, "ms a frame", 1);
        Report("    managed memory", bytes, "bytes a frame", 0);
    }
}
