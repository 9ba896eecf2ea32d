using Engine.CameraRig;
using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// Lets a camera see what rig cameras see, one after the other: a cut from clip to clip, and a blend where two overlap. These rig cameras
/// should be switched off, so that no <see cref="RigBrain"/> takes them up.
/// </summary>
[ScriptApi]
public sealed class CameraTrack : TimelineTrack
{
    public override Type boundType => typeof(Camera);

    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount) =>
        new ScriptPlayable<CameraMixer>(graph, new(), inputCount);
}

/// <summary>A view in a timeline.</summary>
[ScriptApi]
public sealed class CameraPlayableAsset : PlayableAsset
{
    /// <summary>The path of the rig camera below the director's object.</summary>
    public string view = "";

    public override ClipCaps clipCaps => ClipCaps.Blending;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner)
    {
        var found = owner.transform.Find(view)?.GetComponent<RigCamera>();
        if (found is null)
            Debug.LogWarning($"{owner.name}: there is no rig camera \"{view}\"", owner);
        return new ScriptPlayable<CameraView>(graph, new() { Camera = found });
    }
}

sealed class CameraView : PlayableBehaviour
{
    public RigCamera? Camera { get; init; }
}

/// <summary>
/// Moves the camera when the figures that it looks at have moved. Where there is no clip, it stays. In the end it gets its lens back;
/// where it goes then is up to whoever leads it.
/// </summary>
sealed class CameraMixer : PlayableBehaviour
{
    /// <summary>Those that have a camera. The last one of several gives back the lens from before the first.</summary>
    static readonly List<CameraMixer> holders = [];

    Camera? taken;
    RigLens before;

    public override void FinishFrame(Playable playable, Object? target)
    {
        if (target is not Camera camera)
            return;
        RigState seen = default;
        float sum = 0f;
        for (int i = 0; i < playable.inputCount; i++)
        {
            float weight = playable.GetInputWeight(i);
            if (
                weight <= 0f
                || playable.GetInput(i) is not ScriptPlayable<CameraView> { behaviour.Camera: { } view }
                || !view.Exists()
            )
                continue;
            sum += weight;
            seen = RigState.Blend(seen, view.Look(), weight / sum);
        }
        if (sum == 0f)
            return;
        if (taken is null)
            Take(camera);
        camera.transform.SetPositionAndRotation(seen.position, seen.rotation);
        (camera.fieldOfView, camera.nearClipPlane, camera.farClipPlane) = seen.lens;
    }

    public override void OnPlayableDestroy(Playable playable)
    {
        if (holders.Remove(this) && taken.Exists() && !holders.Exists(other => other.taken == taken))
            (taken.fieldOfView, taken.nearClipPlane, taken.farClipPlane) = before;
    }

    void Take(Camera camera)
    {
        before = holders.Find(other => other.taken == camera)?.before ?? RigLens.Of(camera);
        taken = camera;
        holders.Add(this);
    }
}
