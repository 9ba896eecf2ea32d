using Engine;
using Engine.CameraRig;
using Engine.Tweens;

namespace Benchmarks.Animation;

/// <summary>Ten thousand things that move by themselves, and a camera that blends.</summary>
sealed class RunningTweens : Benchmark
{
    const int Count = 10_000;

    public override void Run()
    {
        MainThread.Claim();
        var (empty, _) = Measure(() => Frame.Run(0.0001), callsPerRound: 20);
        for (int i = 0; i < Count; i++)
        {
            var o = new SceneObject();
            if (i % 4 == 0)
                o.transform.TweenRotation(new(0f, 90f, 0f), 1000f, Ease.InOutSine);
            else
                o.transform.TweenPosition(Vector3.one, 1000f, Ease.InOutSine);
        }
        var (time, bytes) = Measure(() => Frame.Run(0.0001), callsPerRound: 20);
        Report($"a frame of {Count:N0} tweens", (time - empty) / 1e6, "ms", goal: 1);
        Report("allocated in it", bytes, "bytes", goal: 0);
        Frame.End();

        RigBrain brain = new SceneObject("camera").AddComponent<RigBrain>();
        brain.updateMode = RigUpdateMode.Manual;
        brain.defaultBlend = new(RigBlendStyle.EaseInOut, 1e9f);
        for (int i = 0; i < 20; i++)
            new SceneObject($"shot {i}").AddComponent<RigCamera>().lookAt = brain.transform;
        Frame.Run(0.01);
        var (step, garbage) = Measure(() => brain.Step(), callsPerRound: 100);
        Report("a step of the camera rig in a blend", step / 1e6, "ms", goal: 0.05);
        Report("allocated by it", garbage, "bytes", goal: 0);
        Frame.End();
    }
}
