/*
 * Fills the scene with objects that each carry one IdleComponent, then measures whole frames, so
 * the result includes the fixed cost of a frame beside the calls.
 */
using Engine;

namespace Benchmarks.Engine;

/// <summary>Measures a frame that only calls the empty Update methods of many components.</summary>
sealed class EmptyUpdates : Benchmark
{
    const int Count = 10_000;

    sealed class IdleComponent : Component
    {
        public override void Update() { }
    }

    public override void Run()
    {
        MainThread.Claim();
        for (int i = 0; i < Count; i++)
            new SceneObject().AddComponent<IdleComponent>();
        var (time, bytes) = Measure(() => Frame.Run(0.016), callsPerRound: 20);
        // Measure gives nanoseconds, so dividing by 1e6 yields milliseconds for the whole frame,
        // not per component.
        Report($"frame time of {Count:N0} components with an empty Update", time / 1e6, "ms", goal: 0.5);
        Report("    managed memory", bytes, "bytes per frame", goal: 0);
        Frame.End();
    }
}
