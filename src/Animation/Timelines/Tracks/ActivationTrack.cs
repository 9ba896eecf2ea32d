using Engine.Playables;

namespace Engine.Timelines;

/// <summary>A track that activates an object during its clips and deactivates it between them.</summary>
[ScriptApi]
public sealed class ActivationTrack : TimelineTrack
{
    public override Type boundType => typeof(SceneObject);

    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount) =>
        new ScriptPlayable<ActivationMixer>(graph, new(go), inputCount);
}

/// <summary>The content of a clip during which an object is active.</summary>
[ScriptApi]
public sealed class ActivationPlayableAsset : PlayableAsset
{
    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) => new(graph);
}

/// <summary>Activates and deactivates the object of a track, and restores its initial state at the end.</summary>
sealed class ActivationMixer(SceneObject director) : PlayableBehaviour
{
    /// <summary>
    /// The mixers that currently control an object. If several mixers control the same object, the last remaining mixer restores
    /// the state that the object had before the first mixer took control.
    /// </summary>
    static readonly List<ActivationMixer> activeMixers = [];

    readonly SceneObject director = director;
    SceneObject? controlledObject;
    bool wasActive;

    public override void ProcessFrame(Playable playable, Object? target)
    {
        if (target is not SceneObject targetObject)
            return;
        // The track must not deactivate the object of its own timeline. When the object is activated again, the timeline would
        // restart, in an endless loop.
        if (controlledObject is null && !director.transform.IsChildOf(targetObject.transform))
            TakeControl(targetObject);
        bool isActive = false;
        for (int i = 0; i < playable.inputCount; i++)
            isActive |= playable.GetInputWeight(i) > 0f;
        targetObject.SetActive(isActive);
    }

    public override void OnPlayableDestroy(Playable playable)
    {
        if (
            activeMixers.Remove(this)
            && controlledObject.Exists()
            && !activeMixers.Exists(other => other.controlledObject == controlledObject)
        )
            controlledObject.SetActive(wasActive);
    }

    /// <summary>
    /// Restores the initial state of copied objects if their original was copied while a timeline controlled it. The copy of
    /// the timeline is not running and would never restore them.
    /// </summary>
    internal static void RestoreCopies(SceneObject director, CopyMap copies)
    {
        foreach (ActivationMixer mixer in activeMixers)
            if (
                mixer.director == director
                && copies.GetCopy(mixer.controlledObject) is SceneObject copy
                && copy != mixer.controlledObject
            )
                copy.SetActive(mixer.wasActive);
    }

    void TakeControl(SceneObject targetObject)
    {
        wasActive = activeMixers.Find(other => other.controlledObject == targetObject)?.wasActive ?? targetObject.activeSelf;
        controlledObject = targetObject;
        activeMixers.Add(this);
    }
}
