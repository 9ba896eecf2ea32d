namespace Engine;

/// <summary>
/// What a routine yields to wait: a null waits for the next frame, one of these for something else. Another enumerator
/// is run to its end first; an object whose MoveNext answers true until it is done is waited for the same way.
/// </summary>
public sealed class Wait
{
    /// <summary>Until everything of this frame is drawn and before it is shown.</summary>
    public static readonly Wait EndOfFrame = new(WaitKind.EndOfFrame);

    /// <summary>Until the next fixed step of game time.</summary>
    public static readonly Wait FixedStep = new(WaitKind.FixedStep);

    Wait(WaitKind kind, double seconds = 0.0, bool real = false) => (Kind, Length, Real) = (kind, seconds, real);

    internal WaitKind Kind { get; }
    internal double Length { get; }
    internal bool Real { get; }

    /// <summary>Seconds of game time, which stands still while the time scale is 0.</summary>
    public static Wait Seconds(double seconds) => new(WaitKind.Frame, seconds);

    /// <summary>Seconds of the clock, whatever the game's time does. A pause of the program does not count.</summary>
    public static Wait RealSeconds(double seconds) => new(WaitKind.Frame, seconds, real: true);
}

/// <summary>The point of the frame at which a waiting routine goes on.</summary>
enum WaitKind
{
    Frame,
    FixedStep,
    EndOfFrame,
}
