using Engine.Playables;

namespace Engine.Timelines;

/// <summary>Its object is active while there is a clip, and the timelines on it and below it run along with the clip.</summary>
[ScriptApi]
public sealed class ControlTrack : TimelineTrack
{
    public override Type boundType => typeof(SceneObject);

    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount) =>
        new ScriptPlayable<ActivationMixer>(graph, new(go), inputCount);
}

/// <summary>A stretch in which an object with timelines of its own plays.</summary>
[ScriptApi]
public sealed class ControlPlayableAsset : PlayableAsset
{
    public override ClipCaps clipCaps => ClipCaps.ClipIn | ClipCaps.SpeedMultiplier;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) =>
        new ScriptPlayable<ControlBehaviour>(graph, new());
}

/// <summary>Keeps the timelines of an object at the time of a clip.</summary>
sealed class ControlBehaviour : PlayableBehaviour
{
    TimelineDirector[]? directors;

    /// <summary>Where the clip has begun or gone on since its last turn.</summary>
    double? jump;
    bool isHeld;

    /// <summary>Those that no other clip has taken over since.</summary>
    IEnumerable<TimelineDirector> Led => (directors ?? []).Where(director => director.Exists() && director.Leader == this);

    public override void OnBehaviourPlay(Playable playable) => (jump, isHeld) = (playable.time, false);

    public override void OnJump(Playable playable, double from) => jump = playable.time;

    public override void ProcessFrame(Playable playable, Object? target)
    {
        if (target is not SceneObject found)
            return;
        if (directors is null)
        {
            // The timeline that this is a part of may be among them: it would play itself without end.
            directors = [.. found.GetComponentsInChildren<TimelineDirector>().Where(director => !director.IsAdvancing)];
            foreach (TimelineDirector director in directors)
                director.Leader = this;
        }
        foreach (TimelineDirector director in Led)
        {
            director.Follow(playable.time, jump);
            if (isHeld)
                director.Pause();
        }
        jump = null;
    }

    public override void OnHold(Playable playable, bool isHeld)
    {
        this.isHeld = isHeld;
        foreach (TimelineDirector director in Led)
            if (isHeld)
                director.Pause();
            // One that has ended before stays so.
            else if (director.isRunning)
                director.Play();
    }

    public override void OnBehaviourPause(Playable playable)
    {
        foreach (TimelineDirector director in Led)
            director.Stop();
        directors = null;
    }
}
