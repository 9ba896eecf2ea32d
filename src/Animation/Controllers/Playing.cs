namespace Engine.Animation;

/// <summary>A state that a layer plays or that is still fading out. It is used again for other states.</summary>
sealed class Playing
{
    const double ShortestLength = 1.0 / 1000;

    float[] shares = [];

    public StatePlan State { get; private set; } = null!;

    /// <summary>Grows from one to the next.</summary>
    public long Number { get; private set; }

    /// <summary>How often the motion has been played through.</summary>
    public double Time { get; set; }

    /// <summary>Nothing has been played yet: what happens right at the beginning is still to come.</summary>
    public bool IsFresh { get; set; }

    /// <summary>It has been told that the state is entered.</summary>
    public bool IsEntered { get; set; }

    /// <summary>Seconds in which it fades in.</summary>
    public double FadeLength { get; private set; }

    /// <summary>How far it has come over those that were there before, 0 to 1.</summary>
    public double Faded { get; set; }

    /// <summary>Seconds that the motion takes at the state's speed, and whether it begins anew. Set by <see cref="Measure"/>.</summary>
    public double Length { get; private set; }
    public bool IsLooping { get; private set; }

    /// <summary>How often the motion is played through in a second.</summary>
    public double Rate { get; private set; }

    public bool RunsBackwards => State.State.speed < 0f;

    /// <summary>The share of each clip of the motion.</summary>
    public ReadOnlySpan<float> Shares => shares.AsSpan(0, State.Motion?.Clips.Length ?? 0);

    /// <summary>The place in the motion, from 0 to 1.</summary>
    public double Place
    {
        get
        {
            double place =
                IsLooping && (Time < 0 || Time > 1) ? Time - Math.Floor(Time)
                : Time < 0 ? 0
                : Math.Min(Time, 1);
            return RunsBackwards ? 1 - place : place;
        }
    }

    public AnimatorStateInfo Info =>
        new()
        {
            shortNameHash = State.ShortHash,
            fullPathHash = State.FullHash,
            normalizedTime = (float)Time,
            length = (float)Length,
            loop = IsLooping,
        };

    public void Begin(StatePlan state, double time, long number) =>
        (State, Time, Number, IsFresh, IsEntered) = (state, time, number, true, false);

    public void FadeIn(double seconds) => (FadeLength, Faded) = (seconds, seconds > 0 ? 0 : 1);

    /// <summary>Finds out how long the motion is with the clips and parameters of now.</summary>
    public void Measure(AnimationClip?[] clips, double[] parameters)
    {
        double length = 0;
        double sum = 0;
        IsLooping = false;
        if (State.Motion is { } motion)
        {
            if (shares.Length < motion.Clips.Length)
                shares = new float[motion.Clips.Length];
            var weighed = shares.AsSpan(0, motion.Clips.Length);
            motion.Weigh(parameters, weighed);
            for (int i = 0; i < weighed.Length; i++)
            {
                if (weighed[i] == 0f || clips[motion.Clips[i]] is not { } clip)
                    continue;
                length += weighed[i] * clip.length;
                sum += weighed[i];
                IsLooping |= clip.isLooping;
            }
            // A blend may lead to nothing at one of its places, which takes no time away.
            length /= sum;
        }
        // What has no length still needs one, so that ways out can wait for its end. It comes once, or its events would come all the time.
        if (!(length > 0) || double.IsInfinity(length))
            (length, IsLooping) = (State.Motion is null ? 1 : ShortestLength, false);
        double speed = Math.Abs((double)State.State.speed);
        Length = speed > 0 ? length / speed : length;
        Rate = speed / length * (State.SpeedParameter < 0 ? 1 : parameters[State.SpeedParameter]);
        if (!double.IsFinite(Rate))
            Rate = 0;
    }
}
