using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// A track that activates an object during its clips and plays the timelines of the object and its children in sync with the
/// clip.
/// </summary>
[ScriptApi]
public sealed class ControlTrack : TimelineTrack
{
    public override Type boundType => typeof(SceneObject);

    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount) =>
        new ScriptPlayable<ActivationMixer>(graph, new(go), inputCount);
}

/// <summary>The content of a clip that plays the timelines of an object.</summary>
[ScriptApi]
public sealed class ControlPlayableAsset : PlayableAsset
{
    public override ClipCaps clipCaps => ClipCaps.ClipIn | ClipCaps.SpeedMultiplier;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) =>
        new ScriptPlayable<ControlBehaviour>(graph, new());
}

/// <summary>Synchronizes the timelines of an object with the time of a clip.</summary>
sealed class ControlBehaviour : PlayableBehaviour
{
    TimelineDirector[]? directors;

    /// <summary>The time to which the clip has jumped since the last update, or null.</summary>
    double? jumpTime;
    bool isPaused;

    /// <summary>Gets the timelines that still exist and that no other clip has taken over.</summary>
    IEnumerable<TimelineDirector> ControlledDirectors =>
        (directors ?? []).Where(director => director.Exists() && director.ControllingClip == this);

    public override void OnBehaviourPlay(Playable playable) => (jumpTime, isPaused) = (playable.time, false);

    public override void OnJump(Playable playable, double from) => jumpTime = playable.time;

    public override void ProcessFrame(Playable playable, Object? target)
    {
        if (target is not SceneObject targetObject)
            return;
        if (directors is null)
        {
            // Exclude the timeline that contains this clip. It would otherwise play itself in an endless loop.
            directors = [.. targetObject.GetComponentsInChildren<TimelineDirector>().Where(director => !director.IsAdvancing)];
            foreach (TimelineDirector director in directors)
                director.ControllingClip = this;
        }
        foreach (TimelineDirector director in ControlledDirectors)
        {
            director.SynchronizeTo(playable.time, jumpTime);
            if (isPaused)
                director.Pause();
        }
        jumpTime = null;
    }

    public override void OnPausedChanged(Playable playable, bool isPaused)
    {
        this.isPaused = isPaused;
        foreach (TimelineDirector director in ControlledDirectors)
            if (isPaused)
                director.Pause();
            // A timeline that has already ended must not restart.
            else if (director.isRunning)
                director.Play();
    }

    public override void OnBehaviourPause(Playable playable)
    {
        foreach (TimelineDirector director in ControlledDirectors)
            director.Stop();
        directors = null;
    }
}
