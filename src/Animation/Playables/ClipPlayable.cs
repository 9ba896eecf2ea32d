using Engine.Animation;

namespace Engine.Playables;

/// <summary>Plays an animation clip. Its events are raised as time passes, but not when the time is set.</summary>
public sealed class ClipPlayable(PlayableGraph graph, AnimationClip clip) : Playable(graph)
{
    /// <summary>The maximum number of loops per frame for which events are raised.</summary>
    const int MaxLoops = 100;

    /// <summary>
    /// The tolerance for comparing times in seconds. The times in clips are floats, so an event at the end of a clip could
    /// otherwise be after the end of the timeline's clip.
    /// </summary>
    const double Tolerance = 1e-6;

    readonly List<AnimationEvent> pendingEvents = [];

    /// <summary>The time up to which events have been raised, or null at the start.</summary>
    double? lastEventTime;

    public AnimationClip clip { get; } = clip;

    /// <summary>
    /// Gets whether the clip repeats. The property must also be true if the user of the playable repeats the clip by resetting
    /// the time.
    /// </summary>
    public bool isLooping { get; init; } = clip.isLooping;

    /// <summary>
    /// Gets the part of the clip to play, in seconds. Events outside of this range are not raised. The user of the playable must
    /// keep the time within the range.
    /// </summary>
    public (double Start, double End) range { get; init; } = (0, double.PositiveInfinity);

    internal override void AddTo(Pose pose, float poseWeight, bool fromStart)
    {
        if (clip.Exists())
            pose.Add(clip, fromStart ? 0 : Position, poseWeight);
    }

    internal override void DispatchEvents(Animator? animator)
    {
        while (pendingEvents.Count > 0 && animator.Exists())
        {
            // The callback may evaluate the graph, which dispatches the remaining events.
            AnimationEvent animationEvent = pendingEvents[0];
            pendingEvents.RemoveAt(0);
            QueuedEvent.Raise(animator, animationEvent);
        }
        pendingEvents.Clear();
    }

    private protected override void OnTimeChanged(double from)
    {
        // A timeline shows its first frame before any time has passed. Events at that time are still pending.
        if (time == from)
            return;
        // Events exactly at the start time have already been raised, unless the time was set since.
        bool isNewStart = lastEventTime is not { } previous || !IsSameTime(previous, from);
        lastEventTime = LimitToEnd(time);
        if (time > from && clip.Exists() && clip.EventList.Count > 0)
            AddEvents(from, time, isNewStart);
    }

    double End => Math.Min(range.End, clip.length);

    /// <summary>Gets the duration of a loop in seconds.</summary>
    double LoopDuration => End - range.Start;

    bool HasLoops => isLooping && LoopDuration > 0;

    /// <summary>Gets the position in the clip from 0 to 1.</summary>
    double Position
    {
        get
        {
            if (!(clip.length > 0f))
                return 0;
            double loops = time / clip.length;
            return isLooping && loops is < 0 or > 1 ? loops - Math.Floor(loops) : Math.Clamp(loops, 0, 1);
        }
    }

    /// <summary>Returns whether two times are equal. In a loop, times that differ by whole loops count as equal.</summary>
    bool IsSameTime(double first, double second) =>
        Math.Abs(HasLoops ? Math.IEEERemainder(first - second, LoopDuration) : first - LimitToEnd(second)) <= Tolerance;

    /// <summary>Limits the time to the end of a clip that does not repeat.</summary>
    double LimitToEnd(double clipTime) => HasLoops ? clipTime : Math.Min(clipTime, End);

    void AddEvents(double from, double to, bool isNewStart)
    {
        double reportedUntil = isNewStart ? from - Tolerance : from + Tolerance;
        double loop = HasLoops ? Math.Max(0, Math.Floor((from - range.Start) / LoopDuration) - 1) : 0;
        double lastLoop = HasLoops ? Math.Min(Math.Floor((to - range.Start + Tolerance) / LoopDuration), loop + MaxLoops) : 0;
        for (; loop <= lastLoop; loop++)
            foreach (AnimationEvent animationEvent in clip.EventList)
            {
                double clipTime = Math.Clamp(animationEvent.time, 0, clip.length);
                double eventTime = loop * LoopDuration + clipTime;
                if (
                    clipTime >= range.Start - Tolerance
                    && clipTime <= End + Tolerance
                    && eventTime > reportedUntil
                    && eventTime <= to + Tolerance
                )
                    pendingEvents.Add(animationEvent);
            }
    }
}
