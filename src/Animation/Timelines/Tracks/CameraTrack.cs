using Engine.CameraRig;
using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// A track that moves a camera to the views of rig cameras. The camera cuts from clip to clip, and blends where two clips
/// overlap. The rig cameras should be disabled, so that no <see cref="RigBrain"/> uses them.
/// </summary>
[ScriptApi]
public sealed class CameraTrack : TimelineTrack
{
    public override Type boundType => typeof(Camera);

    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount) =>
        new ScriptPlayable<CameraMixer>(graph, new(), inputCount);
}

/// <summary>The content of a clip that shows the view of a rig camera.</summary>
[ScriptApi]
public sealed class CameraPlayableAsset : PlayableAsset
{
    /// <summary>The path of the rig camera below the object of the timeline director.</summary>
    public string view = "";

    public override ClipCaps clipCaps => ClipCaps.Blending;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner)
    {
        var camera = owner.transform.Find(view)?.GetComponent<RigCamera>();
        if (camera is null)
            Debug.LogWarning($"{owner.name}: The rig camera \"{view}\" does not exist.", owner);
        return new ScriptPlayable<CameraView>(graph, new() { Camera = camera });
    }
}

sealed class CameraView : PlayableBehaviour
{
    public RigCamera? Camera { get; init; }
}

/// <summary>
/// Moves the camera after the poses of the characters have been set, so that the camera can follow them. Between the clips, the
/// camera does not move. At the end, its lens is restored, but not its position, which other code must set.
/// </summary>
sealed class CameraMixer : PlayableBehaviour
{
    /// <summary>
    /// The mixers that currently control a camera. If several mixers control the same camera, the last remaining mixer restores
    /// the lens that the camera had before the first mixer took control.
    /// </summary>
    static readonly List<CameraMixer> activeMixers = [];

    Camera? controlledCamera;
    RigLens initialLens;

    public override void FinishFrame(Playable playable, Object? target)
    {
        if (target is not Camera camera)
            return;
        RigState state = default;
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
            state = RigState.Blend(state, view.UpdateView(), weight / sum);
        }
        if (sum == 0f)
            return;
        if (controlledCamera is null)
            TakeControl(camera);
        camera.transform.SetPositionAndRotation(state.position, state.rotation);
        (camera.fieldOfView, camera.nearClipPlane, camera.farClipPlane) = state.lens;
    }

    public override void OnPlayableDestroy(Playable playable)
    {
        if (
            activeMixers.Remove(this)
            && controlledCamera.Exists()
            && !activeMixers.Exists(other => other.controlledCamera == controlledCamera)
        )
            (controlledCamera.fieldOfView, controlledCamera.nearClipPlane, controlledCamera.farClipPlane) = initialLens;
    }

    void TakeControl(Camera camera)
    {
        initialLens = activeMixers.Find(other => other.controlledCamera == camera)?.initialLens ?? RigLens.Of(camera);
        controlledCamera = camera;
        activeMixers.Add(this);
    }
}
