namespace Engine;

/// <summary>The clocks of the frame. All but the real time stand still within a frame; sums are kept in doubles.</summary>
public static class Time
{
    static readonly long started = System.Diagnostics.Stopwatch.GetTimestamp();

    /// <summary>Seconds of game time since the last frame, scaled.</summary>
    public static float deltaTime { get; private set; }

    /// <summary>Seconds since the program started; it runs while the game is paused and within a frame.</summary>
    public static double realtimeSinceStartup => System.Diagnostics.Stopwatch.GetElapsedTime(started).TotalSeconds;
}
