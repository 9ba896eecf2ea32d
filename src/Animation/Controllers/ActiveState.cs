namespace Engine.Animation;

/// <summary>A state that a layer is playing, fading in or fading out. Instances are reused for other states.</summary>
sealed class ActiveState
{
    const double MinLength = 1.0 / 1000;

    float[] clipWeights = [];

    public StatePlan State { get; private set; } = null!;

    /// <summary>Gets a number that increases with each started state.</summary>
    public long Number { get; private set; }

    /// <summary>Gets or sets the elapsed time as a multiple of the motion's length.</summary>
    public double Time { get; set; }

    /// <summary>Gets or sets whether the state has not advanced yet, so that events at its start are still pending.</summary>
    public bool IsNew { get; set; }

    public bool IsEntryReported { get; set; }

    /// <summary>Gets the duration of the fade-in in seconds.</summary>
    public double FadeDuration { get; private set; }

    /// <summary>Gets or sets the progress of the fade-in from 0 to 1.</summary>
    public double FadeProgress { get; set; }

    /// <summary>
    /// Gets the duration of the motion in seconds at the speed of the state, without its speed parameter.
    /// <see cref="UpdateMotion"/> updates the value.
    /// </summary>
    public double Length { get; private set; }
    public bool IsLooping { get; private set; }

    /// <summary>Gets the change of <see cref="Time"/> per second.</summary>
    public double Rate { get; private set; }

    public bool PlaysBackward => State.State.speed < 0f;

    /// <summary>Gets the weight of each clip in the motion.</summary>
    public ReadOnlySpan<float> ClipWeights => clipWeights.AsSpan(0, State.Motion?.Clips.Length ?? 0);

    /// <summary>Gets the position in the motion from 0 to 1.</summary>
    public double Position
    {
        get
        {
            double position =
                IsLooping && (Time < 0 || Time > 1) ? Time - Math.Floor(Time)
                : Time < 0 ? 0
                : Math.Min(Time, 1);
            return PlaysBackward ? 1 - position : position;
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

    public void Start(StatePlan state, double time, long number) =>
        (State, Time, Number, IsNew, IsEntryReported) = (state, time, number, true, false);

    public void FadeIn(double seconds) => (FadeDuration, FadeProgress) = (seconds, seconds > 0 ? 0 : 1);

    /// <summary>Recalculates the length, speed and clip weights from the current clips and parameters.</summary>
    public void UpdateMotion(AnimationClip?[] clips, double[] parameters)
    {
        double length = 0;
        double sum = 0;
        IsLooping = false;
        if (State.Motion is { } motion)
        {
            if (clipWeights.Length < motion.Clips.Length)
                clipWeights = new float[motion.Clips.Length];
            var weights = clipWeights.AsSpan(0, motion.Clips.Length);
            motion.CalculateWeights(parameters, weights);
            for (int i = 0; i < weights.Length; i++)
            {
                if (weights[i] == 0f || clips[motion.Clips[i]] is not { } clip)
                    continue;
                length += weights[i] * clip.length;
                sum += weights[i];
                IsLooping |= clip.isLooping;
            }
            // Clips that are missing in a blend do not shorten its length.
            length /= sum;
        }
        // A motion without a length gets a minimal one, so that transitions can wait for its end. It does not loop, because its
        // events would otherwise be raised continuously.
        if (!(length > 0) || double.IsInfinity(length))
            (length, IsLooping) = (State.Motion is null ? 1 : MinLength, false);
        double speed = Math.Abs((double)State.State.speed);
        Length = speed > 0 ? length / speed : length;
        Rate = speed / length * (State.SpeedParameter < 0 ? 1 : parameters[State.SpeedParameter]);
        if (!double.IsFinite(Rate))
            Rate = 0;
    }
}
