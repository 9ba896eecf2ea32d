using Engine.Animation;

namespace Engine.Playables;

/// <summary>Plays an animation clip. Its events are raised as time passes, but not when the time is set.</summary>
public sealed class ClipPlayable(PlayableGraph graph, AnimationClip clip) : Playable(graph)
{
    /// <summary>The maximum number of loops per frame for which events are raised.</summary>
    const int MostRounds = 100;

    /// <summary>
    /// The tolerance for comparing times in seconds. The times in clips are floats, so an event at the end of a clip could
    /// otherwise be after the end of the timeline's clip.
    /// </summary>
    const double Slack = 1e-6;

    readonly List<AnimationEvent> due = [];

    /// <summary>The time up to which events have been raised, or null at the start.</summary>
    double? last;

    public AnimationClip clip { get; } = clip;

    /// <summary>
    /// Gets whether the clip repeats, either because of its own setting or because the user of the playable resets the time.
    /// </summary>
    public bool isLooping { get; init; } = clip.isLooping;

    /// <summary>
    /// Gets the part of the clip to play, in seconds. Events outside of this range are not raised. The user of the playable must
    /// keep the time within the range.
    /// </summary>
    public (double Start, double End) range { get; init; } = (0, double.PositiveInfinity);

    internal override void AddTo(Pose pose, float share, bool fromStart)
    {
        if (clip.Exists())
            pose.Add(clip, fromStart ? 0 : Place, share);
    }

    internal override void Tell(Animator? animator)
    {
        while (due.Count > 0 && animator.Exists())
        {
            // The callback may evaluate the graph, which dispatches the remaining events.
            AnimationEvent moment = due[0];
            due.RemoveAt(0);
            Happening.Call(animator, moment);
        }
        due.Clear();
    }

    private protected override void OnMoved(double from)
    {
        // A timeline shows its first frame before any time has passed. Events at that time are still pending.
        if (time == from)
            return;
        // Events exactly at the start time have already been raised, unless the time was set since.
        bool isFresh = last is not { } place || !IsSame(place, from);
        last = Held(time);
        if (time > from && clip.Exists() && clip.Moments.Count > 0)
            Note(from, time, isFresh);
    }

    double End => Math.Min(range.End, clip.length);

    /// <summary>Gets the duration of a loop in seconds.</summary>
    double Round => End - range.Start;

    bool HasRounds => isLooping && Round > 0;

    /// <summary>Gets the position in the clip from 0 to 1.</summary>
    double Place
    {
        get
        {
            if (!(clip.length > 0f))
                return 0;
            double rounds = time / clip.length;
            return isLooping && rounds is < 0 or > 1 ? rounds - Math.Floor(rounds) : Math.Clamp(rounds, 0, 1);
        }
    }

    /// <summary>Returns whether two times are equal. In a loop, times that differ by whole loops count as equal.</summary>
    bool IsSame(double place, double other) =>
        Math.Abs(HasRounds ? Math.IEEERemainder(place - other, Round) : place - Held(other)) <= Slack;

    /// <summary>Limits the time to the end of a clip that does not repeat.</summary>
    double Held(double place) => HasRounds ? place : Math.Min(place, End);

    void Note(double from, double to, bool isFresh)
    {
        double told = isFresh ? from - Slack : from + Slack;
        double round = HasRounds ? Math.Max(0, Math.Floor((from - range.Start) / Round) - 1) : 0;
        double lastRound = HasRounds ? Math.Min(Math.Floor((to - range.Start + Slack) / Round), round + MostRounds) : 0;
        for (; round <= lastRound; round++)
            foreach (AnimationEvent moment in clip.Moments)
            {
                double place = Math.Clamp(moment.time, 0, clip.length);
                double at = round * Round + place;
                if (place >= range.Start - Slack && place <= End + Slack && at > told && at <= to + Slack)
                    due.Add(moment);
            }
    }
}
