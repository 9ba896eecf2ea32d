using Engine.Playables;

namespace Engine.Timelines;

/// <summary>Its object is active while there is a clip.</summary>
[ScriptApi]
public sealed class ActivationTrack : TimelineTrack
{
    public override Type boundType => typeof(SceneObject);

    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount) =>
        new ScriptPlayable<ActivationMixer>(graph, new(go), inputCount);
}

/// <summary>A stretch in which an object is active.</summary>
[ScriptApi]
public sealed class ActivationPlayableAsset : PlayableAsset
{
    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) => new(graph);
}

/// <summary>Switches the object of a track, and in the end back to what it was.</summary>
sealed class ActivationMixer(SceneObject director) : PlayableBehaviour
{
    /// <summary>Those that have an object. The last one of several puts back what it was before the first.</summary>
    static readonly List<ActivationMixer> holders = [];

    readonly SceneObject director = director;
    SceneObject? switched;
    bool wasActive;

    public override void ProcessFrame(Playable playable, Object? target)
    {
        if (target is not SceneObject found)
            return;
        // What holds the timeline itself stays off: put back, it would begin anew, and so without end.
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

    /// <summary>Has copies begin as their originals were before a timeline that is copied with them: nobody else would put them back.</summary>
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
