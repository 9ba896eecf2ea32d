using System.Diagnostics;

namespace Engine;

/// <summary>
/// The clocks of the client, in seconds. There are three:
/// <list type="bullet">
/// <item><see cref="time"/> is the game time. <see cref="timeScale"/> changes its speed, and a long frame counts as a third of a
/// second at most.</item>
/// <item><see cref="unscaledTime"/> does not depend on the time scale, and long frames count in full. It stops while the
/// program is paused, so that camera flights, tweens and fades continue where they were.</item>
/// <item><see cref="realtimeSinceStartup"/> is the real time. It continues while the program is paused, so use it for
/// everything that continues outside the program. It only stops while the computer sleeps.</item>
/// </list>
/// The first two do not change within a frame. They are doubles, which can distinguish two frames even after days of play.
/// </summary>
[ScriptApi]
public static class Time
{
    /// <summary>
    /// The maximum duration of a frame in game time before scaling. After a long interruption, the game continues instead of
    /// jumping ahead.
    /// </summary>
    const double MaxDeltaTime = 1.0 / 3.0;

    /// <summary>The maximum time scale. At higher speeds, the fixed steps of a frame would take longer than the frame.</summary>
    const float MaxTimeScale = 100f;

    static readonly long startTimestamp = Stopwatch.GetTimestamp();
    static double lastFrameTime;
    static double? pauseStart;
    static double fixedTime;
    static double sceneLoadTime;

    /// <summary>Gets the game time since the start. <see cref="timeScale"/> changes its speed.</summary>
    public static double time { get; private set; }

    /// <summary>Gets the game time since the previous frame.</summary>
    public static float deltaTime { get; private set; }

    /// <summary>Gets the game time since the previous frame, smoothed over the last few frames.</summary>
    public static float smoothDeltaTime { get; private set; }

    /// <summary>Gets the time from the start of the program to the start of this frame, without pauses.</summary>
    public static double unscaledTime { get; private set; }

    public static float unscaledDeltaTime { get; private set; }

    /// <summary>
    /// Gets the time since the start of the program, including pauses but not the time in which the computer slept. The value
    /// also advances within a frame.
    /// </summary>
    public static double realtimeSinceStartup => Stopwatch.GetElapsedTime(startTimestamp).TotalSeconds;

    /// <summary>
    /// Gets the total duration of all pauses of the program. <see cref="unscaledTime"/> plus this value is the real time at the
    /// start of this frame.
    /// </summary>
    [NoVAzaviz]
    public static double pausedTime { get; private set; }

    /// <summary>Gets the game time since the last load of a scene that replaced the other scenes.</summary>
    public static double timeSinceSceneLoad => time - sceneLoadTime;

    /// <summary>
    /// Gets or sets the speed of game time, from 0 (stopped) to 100. 1 is normal speed. Higher values are reduced to 100.
    /// </summary>
    public static float timeScale
    {
        get;
        set =>
            field =
                value >= 0f
                    ? Math.Min(value, MaxTimeScale)
                    : throw new ArgumentOutOfRangeException(nameof(value), value, "The time scale cannot be negative.");
    } = 1f;

    /// <summary>Gets or sets the duration of a fixed step in game time.</summary>
    public static float fixedDeltaTime
    {
        get;
        set =>
            field =
                value > 0f
                    ? value
                    : throw new ArgumentOutOfRangeException(
                        nameof(value),
                        value,
                        "The duration of a fixed step must be positive."
                    );
    } = 0.02f;

    /// <summary>Gets the number of this frame. The first frame has the number 1; before it, the value is 0.</summary>
    public static int frameCount { get; private set; }

    /// <summary>Starts a frame and advances all clocks by the time since the previous frame.</summary>
    internal static void BeginFrame() => BeginFrame(realtimeSinceStartup - lastFrameTime);

    /// <summary>Starts a frame and advances the clocks by the given duration instead of the measured one.</summary>
    internal static void BeginFrame(double seconds)
    {
        lastFrameTime = realtimeSinceStartup;
        frameCount++;
        unscaledTime += seconds;
        unscaledDeltaTime = (float)seconds;
        double scaledSeconds = Math.Min(seconds, MaxDeltaTime) * timeScale;
        time += scaledSeconds;
        deltaTime = (float)scaledSeconds;
        smoothDeltaTime = frameCount == 1 ? deltaTime : smoothDeltaTime + (deltaTime - smoothDeltaTime) * 0.2f;
    }

    /// <summary>
    /// Stops or continues the game time and the unscaled time. The duration of the pause does not count towards the next frame.
    /// </summary>
    internal static void Pause(bool isPaused)
    {
        double now = realtimeSinceStartup;
        double duration = now - (pauseStart ?? now);
        lastFrameTime += duration;
        pausedTime += duration;
        pauseStart = isPaused ? now : null;
    }

    /// <summary>Advances the fixed clock by one step. Returns false if game time has not reached the next step.</summary>
    internal static bool TryAdvanceFixedStep()
    {
        if (fixedTime + fixedDeltaTime > time)
            return false;
        fixedTime += fixedDeltaTime;
        return true;
    }

    internal static void OnSceneLoaded() => sceneLoadTime = time;
}
