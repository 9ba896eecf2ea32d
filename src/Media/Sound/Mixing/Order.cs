namespace Engine.Sound;

enum OrderKind
{
    /// <summary>Begin now, after the end of <see cref="Order.Leader"/>, or on its next bar.</summary>
    Start,
    StartAfter,
    StartOnBar,

    /// <summary>Give way on the next bar, to nobody.</summary>
    EndOnBar,

    /// <summary>Do not give way after all.</summary>
    Stay,
    Stop,
    Pause,
    Resume,
    Jump,
    StopLooping,
}

/// <summary>What the game wants of a voice.</summary>
readonly record struct Order(
    OrderKind Kind,
    Voice Voice,
    float Seconds = 0f,
    Voice? Leader = null,
    SampleSource? Source = null,
    double At = 0.0,
    double Bar = 0.0,
    AkCurveInterpolation Curve = AkCurveInterpolation.AkCurveInterpolation_Linear
);

/// <summary>What has become of a voice.</summary>
readonly record struct Report(Voice Voice, bool HasEnded);
