namespace Engine.Sound;

/// <summary>
/// One sound that is being played. The game says at any time how loud and how high it is wanted; everything else goes through
/// <see cref="Mixer"/>, whose thread has the rest.
/// </summary>
sealed class Voice
{
    /// <summary>How loud the voice is wanted on each side.</summary>
    public float Left = 1f;
    public float Right = 1f;

    /// <summary>How quickly it is wanted, 1 being the rate at which it was recorded.</summary>
    public float Pitch = 1f;

    /// <summary>Who plays the sound; it hears when the voice begins and ends.</summary>
    public IVoiceOwner? Owner;

    // From here on the mixer's own.
    internal SampleSource? Source;

    /// <summary>The next frame of the source, counted on through all rounds.</summary>
    internal double At;

    /// <summary>Frames of the source in a bar; 0 for what is no music.</summary>
    internal double Bar;

    /// <summary>Where in the next block the voice begins.</summary>
    internal int Offset;
    internal bool IsWaiting;
    internal bool IsFresh;
    internal bool IsDone;
    internal bool IsStopping;
    internal bool WasAudible;

    /// <summary>How loud it was at the end of the last block.</summary>
    internal (float Left, float Right) Gain;

    internal Ramp Fade;
    internal Ramp Hold;

    /// <summary>Goes down and up again around a jump to another place.</summary>
    internal Ramp Cut;
    internal (SampleSource Source, double At)? Jump;

    /// <summary>Follows at the natural end.</summary>
    internal Voice? AtEnd;

    /// <summary>The frame at which the voice gives way, and to whom; no frame for never.</summary>
    internal double ChangesAt = double.PositiveInfinity;
    internal float ChangeFade;
    internal Voice? OnBar;

    /// <summary>Who has taken over.</summary>
    internal Voice? Successor;

    /// <summary>Seconds of the source that have been mixed, for clocks that go by a sound.</summary>
    public double Seconds => Volatile.Read(ref At) / (Source?.Rate ?? Mixer.Rate);
}

interface IVoiceOwner
{
    /// <summary>A voice that waited for another one has begun.</summary>
    void OnVoiceStarted(Voice voice);

    /// <summary>Once for every voice, whatever ended it. The voice serves somebody else from now on.</summary>
    void OnVoiceEnded(Voice voice);
}
