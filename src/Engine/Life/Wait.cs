namespace Engine;

/// <summary>
/// A condition that a routine can wait for by yielding it. A routine can also yield null to wait for the next frame, another
/// routine to wait for its end, or an enumerator to run it to its end. An <see cref="AsyncOperation"/> is such an enumerator.
/// </summary>
public sealed class Wait
{
    /// <summary>Waits until everything in this frame is drawn, but not yet shown.</summary>
    public static readonly Wait EndOfFrame = new(ResumePoint.EndOfFrame);

    /// <summary>Waits until the next fixed step of game time.</summary>
    public static readonly Wait FixedStep = new(ResumePoint.FixedStep);

    Wait(ResumePoint resumePoint, double seconds = 0.0, bool usesRealTime = false) =>
        (ResumePoint, Duration, UsesRealTime) = (resumePoint, seconds, usesRealTime);

    internal ResumePoint ResumePoint { get; }
    internal double Duration { get; }
    internal bool UsesRealTime { get; }

    /// <summary>Waits for a number of seconds of game time, which stops while the time scale is 0.</summary>
    public static Wait Seconds(double seconds) => new(ResumePoint.Frame, seconds);

    /// <summary>Waits for a number of seconds regardless of the time scale. Pauses of the program do not count.</summary>
    public static Wait RealSeconds(double seconds) => new(ResumePoint.Frame, seconds, usesRealTime: true);
}

/// <summary>The point of the frame at which a waiting routine continues.</summary>
enum ResumePoint
{
    Frame,
    FixedStep,
    EndOfFrame,
}
