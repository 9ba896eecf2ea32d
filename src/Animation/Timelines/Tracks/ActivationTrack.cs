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
    /// The mixers that currently control an object. If several control the same one, the last of them restores the state from
    /// before the first.
    /// </summary>
    static readonly List<ActivationMixer> holders = [];

    readonly SceneObject director = director;
    SceneObject? switched;
    bool wasActive;

    public override void ProcessFrame(Playable playable, Object? target)
    {
        if (target is not SceneObject found)
            return;
        // The track must not deactivate the object of its own timeline. When the object is activated again, the timeline would
        // restart, in an endless loop.
        if (switched is null && !director.transform.IsChildOf(found.transform))
            Take(found);
        bool isOn = false;
        for (int i = 0; i < playable.inputCount; i++)
            isOn |= playable.GetInputWeight(i) > 0f;
        found.SetActive(isOn);
    }

    public override void OnPlayableDestroy(Playable playable)
    {
        if (holders.Remove(this) && switched.Exists() && !holders.Exists(other => other.switched == switched))
            switched.SetActive(wasActive);
    }

    /// <summary>
    /// Restores the initial state of copied objects if their original was copied while a timeline controlled it. No running
    /// timeline would restore them.
    /// </summary>
    internal static void PutBack(SceneObject director, CopiedObjects copies)
    {
        foreach (ActivationMixer holder in holders)
            if (holder.director == director && copies.Of(holder.switched) is SceneObject copy && copy != holder.switched)
                copy.SetActive(holder.wasActive);
    }

    void Take(SceneObject found)
    {
        wasActive = holders.Find(other => other.switched == found)?.wasActive ?? found.activeSelf;
        switched = found;
        holders.Add(this);
    }
}
