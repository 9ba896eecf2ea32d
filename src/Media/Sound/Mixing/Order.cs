namespace Engine.Sound;

enum OrderKind
{
    /// <summary>Starts a voice immediately.</summary>
    Start,

    /// <summary>Starts a voice after the end of <see cref="Order.Leader"/>.</summary>
    StartAfter,

    /// <summary>Starts a voice at the next bar of <see cref="Order.Leader"/>.</summary>
    StartOnBar,

    /// <summary>Fades the voice out at its next bar.</summary>
    EndOnBar,

    /// <summary>Cancels a scheduled change to another voice.</summary>
    Stay,
    Stop,
    Pause,
    Resume,
    Jump,
    StopLooping,
}

/// <summary>An order of the game to the mixer thread.</summary>
readonly record struct Order(
    OrderKind Kind,
    Voice Voice,
    float FadeSeconds = 0f,
    Voice? Leader = null,
    SampleSource? Source = null,
    double Position = 0.0,
    double BarLength = 0.0,
    AkCurveInterpolation Curve = AkCurveInterpolation.AkCurveInterpolation_Linear
);

/// <summary>A report of the mixer thread about a voice: it has started or ended.</summary>
readonly record struct Report(Voice Voice, bool HasEnded);
