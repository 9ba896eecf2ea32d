using Engine;

namespace Benchmarks.Engine;

/// <summary>What a frame costs that has nothing to do but to call many components.</summary>
sealed class EmptyUpdates : Benchmark
{
    const int Count = 10_000;

    sealed class Idle : Component
    {
        public override void Update() { }
    }

    public override void Run()
    {
        MainThread.Claim();
        for (int i = 0; i < Count; i++)
            new SceneObject().AddComponent<Idle>();
        var (time, bytes) = Measure(() => Frame.Run(0.016), callsPerRound: 20);
        Report($"a frame of {Count} components with an empty update", time / 1e6, "ms", goal: 0.5);
        Report("allocated in a frame", bytes, "bytes", goal: 0);
        Frame.End();
    }
}
