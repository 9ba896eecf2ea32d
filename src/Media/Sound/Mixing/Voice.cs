namespace Engine.Sound;

/// <summary>
/// A sound that is being played. The game can change the volume and pitch at any time. All other changes are sent to
/// <see cref="Mixer"/>, whose thread owns the other fields.
/// </summary>
sealed class Voice
{
    /// <summary>The target volume of the left channel. <see cref="Right"/> is that of the right channel.</summary>
    public float Left = 1f;
    public float Right = 1f;

    /// <summary>The playback speed. 1 is the original speed.</summary>
    public float Pitch = 1f;

    /// <summary>The object that is notified when the voice starts and ends.</summary>
    public IVoiceOwner? Owner;

    // The following fields are only used by the mixer thread.
    internal SampleSource? Source;

    /// <summary>The position of the next frame in the source, counting all loop iterations.</summary>
    internal double Position;

    /// <summary>The number of frames per bar, or 0 if the sound is not music.</summary>
    internal double BarLength;

    /// <summary>The index of the frame in the next block at which the voice starts.</summary>
    internal int StartOffset;
    internal bool IsScheduled;
    internal bool IsNew;
    internal bool IsDone;
    internal bool IsStopping;
    internal bool WasAudible;

    /// <summary>The volume at the end of the last block.</summary>
    internal (float Left, float Right) Gain;

    internal Ramp FadeRamp;
    internal Ramp PauseRamp;

    /// <summary>Fades the voice out before a jump and in afterwards.</summary>
    internal Ramp JumpRamp;
    internal (SampleSource Source, double Position)? PendingJump;

    /// <summary>The voice that starts after the end of this one.</summary>
    internal Voice? NextAtEnd;

    /// <summary>The frame at which this voice changes to <see cref="NextOnBar"/>, or infinity.</summary>
    internal double ChangePosition = double.PositiveInfinity;
    internal float ChangeFadeSeconds;
    internal Voice? NextOnBar;

    /// <summary>The voice that has replaced this one.</summary>
    internal Voice? Successor;

    /// <summary>
    /// Gets the number of seconds of the source that have been mixed, for clocks that are synchronized with a sound.
    /// </summary>
    public double MixedSeconds => Volatile.Read(ref Position) / (Source?.Rate ?? Mixer.Rate);
}

interface IVoiceOwner
{
    /// <summary>Called when a voice that was scheduled after another one has started.</summary>
    void OnVoiceStarted(Voice voice);

    /// <summary>Called once for each voice when it has ended for any reason. The voice is then reused for other sounds.</summary>
    void OnVoiceEnded(Voice voice);
}
