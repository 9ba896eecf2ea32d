using System.Diagnostics;

namespace Engine;

/// <summary>
/// The clocks, in seconds. There are three, and whatever takes time goes by one of them:
/// <list type="bullet">
/// <item><see cref="time"/>, the game's: it runs as fast as the game does, and a long frame moves it on by a third of a second
/// at most.</item>
/// <item><see cref="unscaledTime"/>, the player's: long frames count in full, but a pause of the program takes no time, so that
/// flights, tweens and fades go on where they stood.</item>
/// <item><see cref="realtimeSinceStartup"/>, the one on the wall, which nothing stops: for what others go on with meanwhile.</item>
/// </list>
/// The first two stand still within a frame. Sums are kept in doubles, so that a frame can still be told from the next after days
/// of play.
/// </summary>
[ScriptApi]
public static class Time
{
    /// <summary>The most that game time moves on in a frame: after a long pause things go on instead of jumping.</summary>
    const double LongestStep = 1.0 / 3.0;

    /// <summary>Faster than this, a frame would have more to make up for than it has time.</summary>
    const float GreatestScale = 100f;

    static readonly long started = Stopwatch.GetTimestamp();
    static double lastFrame;
    static double? pausedSince;
    static double fixedTime;
    static double sceneLoaded;

    /// <summary>Game time since the start, which runs as fast as <see cref="timeScale"/> says.</summary>
    public static double time { get; private set; }

    /// <summary>Game time since the last frame.</summary>
    public static float deltaTime { get; private set; }

    /// <summary>The time since the last frame, evened out over the last few frames.</summary>
    public static float smoothDeltaTime { get; private set; }

    /// <summary>The time since the program started, less its pauses, as of the beginning of this frame.</summary>
    public static double unscaledTime { get; private set; }

    public static float unscaledDeltaTime { get; private set; }

    /// <summary>The time since the program started; it runs on within a frame.</summary>
    public static double realtimeSinceStartup => Stopwatch.GetElapsedTime(started).TotalSeconds;

    /// <summary>
    /// How long the program has been paused in all. The player's clock and this one together are the wall's, as of the beginning
    /// of this frame.
    /// </summary>
    [NoVAzaviz]
    public static double pausedTime { get; private set; }

    /// <summary>Game time since the last scene that replaced the others was loaded.</summary>
    public static double timeSinceSceneLoad => time - sceneLoaded;

    /// <summary>How fast game time runs: 1 as the clock, 0 not at all, 100 at the most.</summary>
    public static float timeScale
    {
        get;
        set =>
            field =
                value >= 0f
                    ? Math.Min(value, GreatestScale)
                    : throw new ArgumentOutOfRangeException(nameof(value), value, "time cannot run back");
    } = 1f;

    /// <summary>The length of the fixed steps in game time.</summary>
    public static float fixedDeltaTime
    {
        get;
        set => field = value > 0f ? value : throw new ArgumentOutOfRangeException(nameof(value), value, "a step needs a length");
    } = 0.02f;

    /// <summary>The number of this frame, from 1; 0 before the first.</summary>
    public static int frameCount { get; private set; }

    /// <summary>Begins a frame: all clocks move on by what has passed since the last one.</summary>
    internal static void BeginFrame() => BeginFrame(realtimeSinceStartup - lastFrame);

    /// <summary>Begins a frame that lasts exactly this long, whatever the clock says.</summary>
    internal static void BeginFrame(double seconds)
    {
        lastFrame = realtimeSinceStartup;
        frameCount++;
        unscaledTime += seconds;
        unscaledDeltaTime = (float)seconds;
        double step = Math.Min(seconds, LongestStep) * timeScale;
        time += step;
        deltaTime = (float)step;
        smoothDeltaTime = frameCount == 1 ? deltaTime : smoothDeltaTime + (deltaTime - smoothDeltaTime) * 0.2f;
    }

    /// <summary>The program is paused from now on, or goes on: the next frame is as long as if there had been no pause.</summary>
    internal static void Pause(bool paused)
    {
        double now = realtimeSinceStartup;
        double length = now - (pausedSince ?? now);
        lastFrame += length;
        pausedTime += length;
        pausedSince = paused ? now : null;
    }

    /// <summary>Moves the fixed clock one step on, if game time has come that far.</summary>
    internal static bool NextFixedStep()
    {
        if (fixedTime + fixedDeltaTime > time)
            return false;
        fixedTime += fixedDeltaTime;
        return true;
    }

    internal static void SceneLoaded() => sceneLoaded = time;
}
