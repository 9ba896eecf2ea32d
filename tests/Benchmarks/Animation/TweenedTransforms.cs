/*
 * Runs two measurements in sequence: frames full of active tweens, and single updates of a camera
 * rig during a blend. The tweens' cost is what a frame takes beyond the empty frame timed at the
 * start. Durations far above the time steps keep both the tweens and the blend from finishing
 * early.
 */
using Engine;
using Engine.CameraRig;
using Engine.Tweens;

namespace Benchmarks.Animation;

/// <summary>Measures 10,000 running tweens, and a camera rig that blends between two cameras.</summary>
sealed class TweenedTransforms : Benchmark
{
    const int Count = 10_000;

    public override void Run()
    {
        MainThread.Claim();
        var (emptyFrameTime, _) = Measure(() => Frame.Run(0.0001), callsPerRound: 20);
        for (int i = 0; i < Count; i++)
        {
            // Each tween has its own object, so no two of them write to the same transform.
            // Objects 0, 4, 8 and so on rotate, the others move.
            var o = new SceneObject();
            if (i % 4 == 0)
                o.transform.TweenRotation(new(0f, 90f, 0f), 1000f, Ease.InOutSine);
            else
                o.transform.TweenPosition(Vector3.one, 1000f, Ease.InOutSine);
        }
        // Steps of 0.0001 against a duration of 1000 leave the tweens close to their start, so
        // none completes and drops out of the measured load.
        var (time, bytes) = Measure(() => Frame.Run(0.0001), callsPerRound: 20);
        Report($"frame time of {Count:N0} tweens", (time - emptyFrameTime) / 1e6, "ms", goal: 1);
        Report("    managed memory", bytes, "bytes per frame", goal: 0);
        Frame.End();

        RigBrain cameraRig = new SceneObject("camera").AddComponent<RigBrain>();
        cameraRig.updateMode = RigUpdateMode.Manual;
        cameraRig.defaultBlend = new(RigBlendStyle.EaseInOut, 1e9f);
        for (int i = 0; i < 20; i++)
            new SceneObject($"shot {i}").AddComponent<RigCamera>().lookAt = cameraRig.transform;
        // The new cameras go through one frame before the rig is timed.
        Frame.Run(0.01);
        // Calling Step directly leaves the remaining work of a frame out of the time, so no
        // baseline is needed here.
        var (updateTime, allocatedBytes) = Measure(() => cameraRig.Step(), callsPerRound: 100);
        Report("update time of the camera rig during a blend", updateTime / 1e6, "ms", goal: 0.05);
        Report("    managed memory", allocatedBytes, "bytes per update", goal: 0);
        Frame.End();
    }
}
