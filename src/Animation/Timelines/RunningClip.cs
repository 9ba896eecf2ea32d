using Engine.Playables;

namespace Engine.Timelines;

/// <summary>The playback of a timeline's clip.</summary>
sealed class RunningClip
{
    readonly TimelineClip clip;
    readonly Playable mixer;
    readonly int port;
    readonly Object? bound;

    /// <summary>The clips of the same track that are inside this one. They replace it while they are playing.</summary>
    readonly List<RunningClip> inner = [];

    /// <summary>The durations of the fade-in and fade-out in seconds.</summary>
    double comes;
    double goes;

    /// <summary>Whether the clip has started in this frame and has not been shown yet.</summary>
    bool isFresh;
    bool isHeld;

    public RunningClip(TimelineClip clip, Playable playable, Playable mixer, int port, Object? bound)
    {
        (this.clip, Playable, this.mixer, this.port, this.bound) = (clip, playable, mixer, port, bound);
        (Start, End) = (clip.start, clip.end);
        playable.IsIdle = true;
        playable.duration = clip.TimeAt(End);
        mixer.Connect(port, playable);
        if (clip.CanBlend)
            (comes, goes) = (clip.easeIn, clip.easeOut);
    }

    public Playable Playable { get; }
    public double Start { get; }
    public double End { get; }
    public bool IsOn { get; private set; }

    /// <summary>Blends two consecutive clips of a track if they overlap.</summary>
    public void BlendWith(RunningClip later)
    {
        if (!clip.CanBlend || !later.clip.CanBlend || later.Start >= End)
            return;
        if (later.End < End)
            inner.Add(later);
        else
            later.comes = goes = End - later.Start;
    }

    /// <summary>Returns whether the clip is visible at a time.</summary>
    /// <param name="last">The end of the timeline. Clips that end with the timeline are still visible at this time.</param>
    public bool Holds(double time, double last) =>
        Start == End ? time == Start : time >= Start && (time < End || End >= last && time <= End);

    public void Begin(double time)
    {
        if (IsOn)
            return;
        (IsOn, isFresh, isHeld) = (true, true, false);
        Playable.IsIdle = false;
        Playable.time = clip.TimeAt(time);
        mixer.SetInputWeight(port, 1f);
        Tell(static (behaviour, playable) => behaviour.OnBehaviourPlay(playable));
    }

    /// <summary>Plays the clip up to a time.</summary>
    public void MoveTo(double time)
    {
        isFresh = false;
        mixer.SetInputWeight(port, WeightAt(time));
        Playable.MoveOn(clip.TimeAt(time) - Playable.time);
        if (Time.unscaledDeltaTime > Animator.unscaledStep)
            Tell(static (behaviour, playable) => behaviour.OnDelay(playable));
    }

    public void JumpTo(double time)
    {
        double from = Playable.time;
        Playable.time = clip.TimeAt(time);
        Tell((behaviour, playable) => behaviour.OnJump(playable, from));
    }

    /// <summary>
    /// Plays the clip to its end. A clip that was shorter than the frame and has not been shown yet is processed once.
    /// </summary>
    public void Finish()
    {
        Playable.MoveOn(clip.TimeAt(End) - Playable.time);
        if (isFresh)
        {
            Playable.Prepare();
            Playable.ForEach(static (behaviour, playable, target) => behaviour.ProcessFrame(playable, target), bound);
        }
        Leave();
    }

    public void Leave()
    {
        if (!IsOn)
            return;
        IsOn = false;
        Playable.IsIdle = true;
        if (Playable.exists)
            mixer.SetInputWeight(port, 0f);
        Tell(static (behaviour, playable) => behaviour.OnBehaviourPause(playable));
    }

    /// <summary>Pauses or continues the clip.</summary>
    public void Hold(bool held)
    {
        if (!IsOn || isHeld == held)
            return;
        isHeld = held;
        if (held)
            Tell(static (behaviour, playable) => behaviour.OnHold(playable, true));
        else
            Tell(static (behaviour, playable) => behaviour.OnHold(playable, false));
    }

    void Tell(Action<PlayableBehaviour, Playable> call)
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

    float WeightAt(double time)
    {
        double weight = 1;
        if (time - Start < comes)
            weight = Smooth((time - Start) / comes);
        if (End - time < goes)
            weight *= Smooth((End - time) / goes);
        foreach (RunningClip other in inner)
            if (other.IsOn)
                weight *= 1 - other.WeightAt(time);
        return (float)weight;
    }

    /// <summary>Smooths a weight. The weights of two clips that blend into each other still add up to 1.</summary>
    static double Smooth(double share) => share * share * (3 - 2 * share);
}
