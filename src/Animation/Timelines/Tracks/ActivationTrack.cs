using Engine.Playables;

namespace Engine.Timelines;

/// <summary>Its object is active while there is a clip.</summary>
[ScriptApi]
public sealed class ActivationTrack : TimelineTrack
{
    public override Type boundType => typeof(SceneObject);

    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount) =>
        new ScriptPlayable<ActivationMixer>(graph, new(), inputCount);
}

/// <summary>A stretch in which an object is active.</summary>
[ScriptApi]
public sealed class ActivationPlayableAsset : PlayableAsset
{
    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) => new(graph);
}

/// <summary>Switches the object of a track, and in the end back to what it was.</summary>
sealed class ActivationMixer : PlayableBehaviour
{
    SceneObject? switched;
    bool wasActive;

    public override void ProcessFrame(Playable playable, Object? target)
    {
        if (target is not SceneObject found)
            return;
        if (switched is null)
            (switched, wasActive) = (found, found.activeSelf);
        bool isOn = false;
        for (int i = 0; i < playable.inputCount; i++)
            isOn |= playable.GetInputWeight(i) > 0f;
        found.SetActive(isOn);
    }

    public override void OnPlayableDestroy(Playable playable)
    {
        if (switched.Exists())
            switched.SetActive(wasActive);
    }
}
