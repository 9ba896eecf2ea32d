using Engine.Playables;

namespace Engine.Timelines;

/// <summary>Plays a clip of a timeline: controls the time and weight of its playable and notifies its behaviour.</summary>
sealed class ClipPlayback
{
    readonly TimelineClip clip;
    readonly Playable mixer;
    readonly int port;
    readonly Object? target;

    /// <summary>
    /// The clips of the same track that start and end during this clip. They replace this clip while they are playing.
    /// </summary>
    readonly List<ClipPlayback> nestedClips = [];

    /// <summary>The duration of the fade-in in seconds.</summary>
    double fadeInDuration;
    double fadeOutDuration;

    /// <summary>Whether the clip has started in this frame and has not been shown yet.</summary>
    bool isFresh;
    bool isPaused;

    public ClipPlayback(TimelineClip clip, Playable playable, Playable mixer, int port, Object? target)
    {
        (this.clip, Playable, this.mixer, this.port, this.target) = (clip, playable, mixer, port, target);
        (Start, End) = (clip.start, clip.end);
        playable.IsIdle = true;
        playable.duration = clip.GetAssetTime(End);
        mixer.Connect(port, playable);
        if (clip.CanBlend)
            (fadeInDuration, fadeOutDuration) = (clip.easeIn, clip.easeOut);
    }

    public Playable Playable { get; }
    public double Start { get; }
    public double End { get; }
    public bool IsActive { get; private set; }

    /// <summary>Blends two consecutive clips of a track if they overlap.</summary>
    public void BlendWith(ClipPlayback later)
    {
        if (!clip.CanBlend || !later.clip.CanBlend || later.Start >= End)
            return;
        if (later.End < End)
            nestedClips.Add(later);
        else
            later.fadeInDuration = fadeOutDuration = End - later.Start;
    }

    /// <summary>Returns whether the clip is active at a time of the timeline.</summary>
    /// <param name="timelineEnd">The end of the timeline. Clips that end with the timeline are still active at this time.</param>
    public bool IsActiveAt(double time, double timelineEnd) =>
        Start == End ? time == Start : time >= Start && (time < End || End >= timelineEnd && time <= End);

    public void Activate(double time)
    {
        if (IsActive)
            return;
        (IsActive, isFresh, isPaused) = (true, true, false);
        Playable.IsIdle = false;
        Playable.time = clip.GetAssetTime(time);
        mixer.SetInputWeight(port, 1f);
        Notify(static (behaviour, playable) => behaviour.OnBehaviourPlay(playable));
    }

    /// <summary>Plays the clip up to a time of the timeline.</summary>
    public void AdvanceTo(double time)
    {
        isFresh = false;
        mixer.SetInputWeight(port, GetWeight(time));
        Playable.AdvanceTime(clip.GetAssetTime(time) - Playable.time);
        if (Time.unscaledDeltaTime > Animator.limitedUnscaledDeltaTime)
            Notify(static (behaviour, playable) => behaviour.OnDelay(playable));
    }

    public void JumpTo(double time)
    {
        double from = Playable.time;
        Playable.time = clip.GetAssetTime(time);
        Notify((behaviour, playable) => behaviour.OnJump(playable, from));
    }

    /// <summary>
    /// Plays the clip to its end. A clip that was shorter than the frame and has not been shown yet is processed once.
    /// </summary>
    public void Finish()
    {
        Playable.AdvanceTime(clip.GetAssetTime(End) - Playable.time);
        if (isFresh)
        {
            Playable.Prepare();
            Playable.ForEach(static (behaviour, playable, target) => behaviour.ProcessFrame(playable, target), target);
        }
        Deactivate();
    }

    public void Deactivate()
    {
        if (!IsActive)
            return;
        IsActive = false;
        Playable.IsIdle = true;
        if (Playable.exists)
            mixer.SetInputWeight(port, 0f);
        Notify(static (behaviour, playable) => behaviour.OnBehaviourPause(playable));
    }

    public void SetPaused(bool paused)
    {
        if (!IsActive || isPaused == paused)
            return;
        isPaused = paused;
        if (paused)
            Notify(static (behaviour, playable) => behaviour.OnPausedChanged(playable, true));
        else
            Notify(static (behaviour, playable) => behaviour.OnPausedChanged(playable, false));
    }

    void Notify(Action<PlayableBehaviour, Playable> call)
    {
        if (Playable.Behaviour is not { } behaviour)
            return;
        try
        {
            call(behaviour, Playable);
        }
        catch (Exception e)
        {
            Debug.LogException(e, clip.asset);
        }
    }

    float GetWeight(double time)
    {
        double weight = 1;
        if (time - Start < fadeInDuration)
            weight = Smooth((time - Start) / fadeInDuration);
        if (End - time < fadeOutDuration)
            weight *= Smooth((End - time) / fadeOutDuration);
        foreach (ClipPlayback other in nestedClips)
            if (other.IsActive)
                weight *= 1 - other.GetWeight(time);
        return (float)weight;
    }

    /// <summary>Smooths a weight. The weights of two clips that blend into each other still add up to 1.</summary>
    static double Smooth(double weight) => weight * weight * (3 - 2 * weight);
}
