using Engine.Animation;

namespace Engine.Playables;

/// <summary>Plays an animation clip. Its events come as time passes, and not when a jump passes over them.</summary>
public sealed class ClipPlayable(PlayableGraph graph, AnimationClip clip) : Playable(graph)
{
    /// <summary>Rounds of a clip in one frame whose events are told.</summary>
    const int MostRounds = 100;

    /// <summary>Clips have their times as floats: what lies at the end of one would lie behind that of a timeline's.</summary>
    const double Slack = 1e-6;

    readonly List<AnimationEvent> due = [];

    /// <summary>The place up to which the events have been told.</summary>
    double? last;

    public AnimationClip clip { get; } = clip;

    /// <summary>It begins anew at its end: as the clip does, or because its user takes it back there.</summary>
    public bool isLooping { get; init; } = clip.isLooping;

    /// <summary>Seconds of the clip between which it is played. What lies outside does not happen; its user keeps the time within.</summary>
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
            // Whoever hears of it may evaluate the graph, which tells the rest.
            AnimationEvent moment = due[0];
            due.RemoveAt(0);
            Happening.Call(animator, moment);
        }
        due.Clear();
    }

    private protected override void OnMoved(double from)
    {
        // A timeline shows its first picture before any time passes: what lies there is still to come.
        if (time == from)
            return;
        // What lies right at the place from which it goes on has been told, unless a jump has led there.
        bool isFresh = last is not { } place || !IsSame(place, from);
        last = Held(time);
        if (time > from && clip.Exists() && clip.Moments.Count > 0)
            Note(from, time, isFresh);
    }

    double End => Math.Min(range.End, clip.length);

    /// <summary>Seconds of a round.</summary>
    double Round => End - range.Start;

    bool HasRounds => isLooping && Round > 0;

    /// <summary>The place in the clip, from 0 to 1.</summary>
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

    /// <summary>Who takes a loop back by a round goes on where it is.</summary>
    bool IsSame(double place, double other) =>
        Math.Abs(HasRounds ? Math.IEEERemainder(place - other, Round) : place - Held(other)) <= Slack;

    /// <summary>What is played once stands still at its end, however much time passes.</summary>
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
