namespace Engine.Animation;

/// <summary>An active state of a layer, which is playing or fading out. Instances are reused for other states.</summary>
sealed class Playing
{
    const double ShortestLength = 1.0 / 1000;

    float[] shares = [];

    public StatePlan State { get; private set; } = null!;

    /// <summary>Gets a number that increases with each started state.</summary>
    public long Number { get; private set; }

    /// <summary>Gets or sets the time in lengths of the motion.</summary>
    public double Time { get; set; }

    /// <summary>Gets or sets whether the state has not advanced yet, so that events at its start are still pending.</summary>
    public bool IsFresh { get; set; }

    /// <summary>Gets or sets whether the entry of the state has been reported.</summary>
    public bool IsEntered { get; set; }

    /// <summary>Gets the duration of the fade-in in seconds.</summary>
    public double FadeLength { get; private set; }

    /// <summary>Gets or sets the progress of the fade-in from 0 to 1.</summary>
    public double Faded { get; set; }

    /// <summary>
    /// Gets the duration of the motion in seconds at the speed of the state. <see cref="Measure"/> updates the value.
    /// </summary>
    public double Length { get; private set; }
    public bool IsLooping { get; private set; }

    /// <summary>Gets the number of lengths of the motion that are played per second.</summary>
    public double Rate { get; private set; }

    public bool RunsBackwards => State.State.speed < 0f;

    /// <summary>Gets the weight of each clip in the motion.</summary>
    public ReadOnlySpan<float> Shares => shares.AsSpan(0, State.Motion?.Clips.Length ?? 0);

    /// <summary>Gets the position in the motion from 0 to 1.</summary>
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

    /// <summary>Updates the length, speed and clip weights with the current clips and parameters.</summary>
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
            // Clips that are missing in a blend do not shorten its length.
            length /= sum;
        }
        // A motion without a length gets a minimal one, so that transitions can wait for its end. It does not loop, because its
        // events would otherwise be raised continuously.
        if (!(length > 0) || double.IsInfinity(length))
            (length, IsLooping) = (State.Motion is null ? 1 : ShortestLength, false);
        double speed = Math.Abs((double)State.State.speed);
        Length = speed > 0 ? length / speed : length;
        Rate = speed / length * (State.SpeedParameter < 0 ? 1 : parameters[State.SpeedParameter]);
        if (!double.IsFinite(Rate))
            Rate = 0;
    }
}
