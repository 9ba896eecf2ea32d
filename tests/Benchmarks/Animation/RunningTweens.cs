/*
 * Measures tweens by the difference between frames with and without them, then a camera rig by
 * calling its update directly. The tweens and the blend last far longer than the measured steps,
 * so they stay active throughout. The baseline frame must be timed before the first tween starts.
 */
using Engine;
using Engine.CameraRig;
using Engine.Tweens;

namespace Benchmarks.Animation;

/// <summary>Measures 10,000 running tweens, and a camera rig that blends between two cameras.</summary>
sealed class RunningTweens : Benchmark
{
    const int Count = 10_000;

    public override void Run()
    {
        MainThread.Claim();
        var (empty, _) = Measure(() => Frame.Run(0.0001), callsPerRound: 20);
        // A quarter of the objects, 2,500, rotate and the other 7,500 move, so both kinds of tween
        // share the frame.
        for (int i = 0; i < Count; i++)
        {
            var o = new SceneObject();
            if (i % 4 == 0)
                o.transform.TweenRotation(new(0f, 90f, 0f), 1000f, Ease.InOutSine);
            else
                o.transform.TweenPosition(Vector3.one, 1000f, Ease.InOutSine);
        }
        var (time, bytes) = Measure(() => Frame.Run(0.0001), callsPerRound: 20);
        Report($"frame time of {Count:N0} tweens", (time - empty) / 1e6, "ms", goal: 1);
        Report("    managed memory", bytes, "bytes per frame", goal: 0);
        Frame.End();

        RigBrain brain = new SceneObject("camera").AddComponent<RigBrain>();
        // The rig is advanced by the Step calls below, so its time is measured without the rest of
        // a frame and without the tweens from above.
        brain.updateMode = RigUpdateMode.Manual;
        // This has to be set before the cameras are added, so that the blend between them takes
        // 1e9 and cannot end during the measurement.
        brain.defaultBlend = new(RigBlendStyle.EaseInOut, 1e9f);
        for (int i = 0; i < 20; i++)
            new SceneObject($"shot {i}").AddComponent<RigCamera>().lookAt = brain.transform;
        Frame.Run(0.01);
        var (step, garbage) = Measure(() => brain.Step(), callsPerRound: 100);
        Report("update time of the camera rig during a blend", step / 1e6, "ms", goal: 0.05);
        Report("    managed memory", garbage, "bytes per update", goal: 0);
        Frame.End();
    }
}
