/*
 * Builds a timeline in code and times frames at a moment when its clips overlap. Run creates the
 * bound objects and the tracks side by side, assigns them to a director on an inactive stage, and
 * only then activates the stage. A few long frames move playback into the overlap before short
 * frames are measured. The Create helpers supply the clips, characters and bone keys, and the bone
 * names must agree between the last two.
 */
using Engine;
using Engine.CameraRig;
using Engine.Timelines;

namespace Benchmarks.Animation;

/// <summary>
/// Measures a timeline of 20 tracks while its clips blend. 8 tracks animate characters with 30 bones each.
/// </summary>
sealed class TimelinePlayback : Benchmark
{
    const int Characters = 8;
    const int Bones = 30;
    const double ClipDuration = 100;

    public override void Run()
    {
        MainThread.Claim();
        var stage = new SceneObject("Stage");
        // The stage stays inactive while it is assembled, so the director does not run without its
        // asset and bindings.
        stage.SetActive(false);
        TimelineDirector director = stage.AddComponent<TimelineDirector>();
        director.isLooping = true;
        var tracks = new List<TimelineTrack>();
        for (int i = 0; i < Characters; i++)
        {
            // The binding uses the same name as the track below, which links the track to its
            // character.
            director.SetBinding($"Figure{i}", CreateCharacter());
            // The first clip covers 0 to 100 and the second 1 to 101, so they overlap from 1 to
            // 100. Different seeds keep their poses apart.
            tracks.Add(
                new AnimationTrack { name = $"Figure{i}", clips = [CreateAnimationClip(i, 0), CreateAnimationClip(i + 1, 1)] }
            );
        }
        // The starts are staggered from 0 to 9, so these tracks do not all begin together.
        for (int i = 0; i < 10; i++)
        {
            director.SetBinding($"Thing{i}", new SceneObject("Thing"));
            tracks.Add(
                new ActivationTrack { name = $"Thing{i}", clips = [CreateClip(i, ClipDuration, new ActivationPlayableAsset())] }
            );
        }
        // Both camera tracks refer to both views by name. The first track can therefore mention
        // Far before that object exists, as the asset is assigned after the loop.
        foreach (string name in (string[])["Near", "Far"])
        {
            var view = new SceneObject(name);
            view.transform.SetParent(stage.transform);
            view.AddComponent<RigCamera>().enabled = false;
            director.SetBinding(name, new SceneObject("Camera").AddComponent<Camera>());
            tracks.Add(new CameraTrack { name = name, clips = [CreateCameraClip("Near", 0), CreateCameraClip("Far", 1)] });
        }
        director.asset = new() { tracks = [.. tracks] };
        stage.SetActive(true);
        // Ten frames of 0.3 advance the timeline to about 3, where the animation and camera clips
        // are blending. The measured steps of 0.001 hardly move it from there.
        for (int i = 0; i < 10; i++)
            Frame.Run(0.3);
        // No empty frame is subtracted, so the result includes the fixed cost of a frame.
        var (time, allocatedBytes) = Measure(() => Frame.Run(0.001), 20);
        Report($"frame time of a timeline with {tracks.Count} tracks", time / 1e6, "ms", 0.2);
        Report("    managed memory", allocatedBytes, "bytes per frame", 0);
        Frame.End();
    }

    static TimelineClip CreateAnimationClip(int seed, double start) =>
        CreateClip(start, ClipDuration, new AnimationPlayableAsset { clip = CreateBoneClip(seed) });

    static TimelineClip CreateCameraClip(string name, double start) =>
        CreateClip(start, ClipDuration, new CameraPlayableAsset { view = name });

    static TimelineClip CreateClip(double start, double duration, PlayableAsset asset) =>
        new()
        {
            start = start,
            duration = duration,
            asset = asset,
        };

    static Animator CreateCharacter()
    {
        var character = new SceneObject("Figure");
        // The bones are direct children of the character, so their paths are plain names, b0 to
        // b29, as CreateBoneClip expects.
        for (int i = 0; i < Bones; i++)
            new SceneObject($"b{i}").transform.SetParent(character.transform, false);
        return character.AddComponent<Animator>();
    }

    static AnimationClip CreateBoneClip(int seed)
    {
        var random = new System.Random(seed);
        var clip = new AnimationClip { isLooping = true };
        // There are 31 rotations for each of the 30 bones, 930 in total.
        clip.SetRotations(
            [.. Enumerable.Range(0, Bones).Select(i => $"b{i}")],
            [.. Enumerable.Range(0, Bones * 31).Select(_ => Quaternion.Euler(random.Next(90), random.Next(90), 0f))]
        );
        return clip;
    }
}
