/*
 * Samples engine counters once per frame and turns them into a short text for scripts and the
 * screen. Enabling creates fresh recorders and registers with FrameTimes, which triggers sampling
 * at the end of a frame; disabling unregisters and hides the text. Update separately keeps the
 * latest frame durations and periodically rebuilds the text from both sources, so the counters it
 * shows come from an earlier frame's end. When HotFix.Replaces returns true, a script has taken
 * over that method and the code here is skipped.
 */
using System.Globalization;
using System.Text;
using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Provides performance data of the running game for scripts, and shows it on the screen. Data is only collected while the
/// component is enabled.
/// </summary>
[ScriptApi]
public sealed class PerfStat : MonoSingleton<PerfStat>
{
    const int historyCount = 10;
    const float Megabyte = 1048576f;

    /// <summary>The number of seconds for which each text is shown.</summary>
    const double TextInterval = 0.25;

    /// <summary>
    /// Ring buffer of the last frame durations in seconds; curDeltaIndex is the entry that the next
    /// Update overwrites.
    /// </summary>
    readonly float[] deltaHistory = new float[historyCount];
    readonly StringBuilder text = new();
    readonly ScreenOverlayText screenText = new(new(10f, 30f), new(250f, 200f));
    int curDeltaIndex;
    double nextTextTime;
    /// <summary>
    /// Holds the same objects as the properties below, so that Sample can fill them in one loop.
    /// </summary>
    ProfilerRecorder[] recorders = [];

    /// <summary>The maximum frame rate, or -1 to leave the application's setting unchanged.</summary>
    public int frameRate = -1;

    /// <summary>
    /// The recorders are null until the component is first enabled. They survive disabling, so the
    /// getters then keep returning the last sampled values.
    /// </summary>
    public ProfilerRecorder? setPassCallsRecorder { get; private set; }
    public ProfilerRecorder? drawCallsRecorder { get; private set; }
    public ProfilerRecorder? trianglesRecorder { get; private set; }
    public ProfilerRecorder? systemMemoryRecorder { get; private set; }
    public ProfilerRecorder? totalReversedMemoryRecorder { get; private set; }
    public ProfilerRecorder? totalUsedMemortRecorder { get; private set; }
    public ProfilerRecorder? mainThreadTimeRecorder { get; private set; }
    public ProfilerRecorder? renderThreadTimeRecorder { get; private set; }

    /// <summary>Gets the text that is shown on the screen.</summary>
    public string statsText { get; private set; } = "";

    public static PerfStat GetInstance() => HotFix.Replaces(566, out PerfStat result) ? result : Instance;

    /// <summary>Has no effect. Use <see cref="AutoPerf"/> to record the steps of a frame.</summary>
    public static void BeginSample(string tag) => HotFix.Replaces(559, tag);

    /// <inheritdoc cref="BeginSample"/>
    public static void EndSample() => HotFix.Replaces(560);

    public long GetSetPassCall() => HotFix.Replaces(561, out long result, this) ? result : setPassCallsRecorder?.LastValue ?? 0;

    public long GetDrawCall() => HotFix.Replaces(562, out long result, this) ? result : drawCallsRecorder?.LastValue ?? 0;

    public long GetTriangleCount() => HotFix.Replaces(563, out long result, this) ? result : trianglesRecorder?.LastValue ?? 0;

    /// <summary>
    /// This is a float division, so a duration of 0 gives infinity and no exception.
    /// </summary>
    public float GetFPS() => HotFix.Replaces(564, out float result, this) ? result : 1f / Time.unscaledDeltaTime;

    /// <summary>Returns the average frame rate over the last ten frames.</summary>
    public float GetAvgFPS() => HotFix.Replaces(565, out float result, this) ? result : 1f / GetDeltaAvg();

    /// <summary>
    /// Averages durations, not rates: five frames of 0.01 s and five of 0.03 s give 0.02 s, so
    /// GetAvgFPS returns 50, whereas the mean of the single rates would be about 67.
    /// </summary>
    public float GetDeltaAvg() => HotFix.Replaces(569, out float result, this) ? result : deltaHistory.Sum() / historyCount;

    /// <summary>Returns the average value of a recorder. Missing values count as 0.</summary>
    public static double GetRecorderFrameAverage(ProfilerRecorder recorder) =>
        HotFix.Replaces(571, out double result, recorder) ? result
        : recorder.Capacity == 0 ? 0.0
        : (double)recorder.Sum / recorder.Capacity;

    /// <summary>Logs the names of the available performance data.</summary>
    public static void EnumerateProfilerStats()
    {
        if (HotFix.Replaces(573))
            return;
        // Sorts by the category's name but prints its number, so Internal (2) comes before Memory
        // (1) and Render (0).
        var lines = StatInfo
            .All.OrderBy(counter => $"{counter.Cat}", StringComparer.Ordinal)
            .ThenBy(counter => counter.Name, StringComparer.Ordinal)
            .Select(counter => $"{(int)counter.Cat}\t\t - {counter.Name}\t\t - {counter.Unit}\n");
        Debug.Log("Available stats:\n" + string.Concat(lines));
    }

    public override void OnEnable()
    {
        if (HotFix.Replaces(567, this))
            return;
        const int TimeSampleCount = 15;
        // Each name must match an entry of StatInfo.All exactly; otherwise the recorder never
        // becomes valid and its line is missing from the text. Counters keep one value, while
        // times keep 15 to smooth the average.
        recorders =
        [
            setPassCallsRecorder = new("SetPass Calls Count"),
            drawCallsRecorder = new("Draw Calls Count"),
            trianglesRecorder = new("Triangles Count"),
            systemMemoryRecorder = new("System Used Memory"),
            totalReversedMemoryRecorder = new("Total Reserved Memory"),
            totalUsedMemortRecorder = new("Total Used Memory"),
            mainThreadTimeRecorder = new("Main Thread", TimeSampleCount),
            renderThreadTimeRecorder = new("Render Thread", TimeSampleCount),
        ];
        // FrameTimes measures only while it has a listener, and calls it after the frame's last
        // timestamp, so the time recorders read a complete frame.
        FrameTimes.AddListener(Sample);
    }

    public override void OnDisable()
    {
        if (HotFix.Replaces(568, this))
            return;
        FrameTimes.RemoveListener(Sample);
        screenText.Hide();
    }

    public override void Update()
    {
        if (HotFix.Replaces(570, this))
            return;
        // Applied in every Update, so it overrides other changes to the target. Going back to -1
        // keeps the last applied rate.
        if (frameRate != -1)
            Application.targetFrameRate = frameRate;
        deltaHistory[curDeltaIndex] = Time.unscaledDeltaTime;
        curDeltaIndex = (curDeltaIndex + 1) % historyCount;
        // Only the text is throttled; the duration above must be stored in every frame for the
        // average.
        if (Time.unscaledTime < nextTextTime)
            return;
        nextTextTime = Time.unscaledTime + TextInterval;
        statsText = Describe();
        OnGUI();
    }

    void Sample()
    {
        foreach (ProfilerRecorder recorder in recorders)
            recorder.Sample();
    }

    void OnGUI()
    {
        if (!HotFix.Replaces(572, this))
            screenText.Show(statsText);
    }

    string Describe()
    {
        text.Clear();
        AppendLine($"FPS {GetFPS():N2} | {GetAvgFPS():N0}");
        // A recorder without a sample is left out instead of being shown as 0. The value comes
        // from the public getter, so a script's replacement also changes the text.
        if (setPassCallsRecorder is { Valid: true })
            AppendLine($"SetPass Calls: {GetSetPassCall()}");
        if (drawCallsRecorder is { Valid: true })
            AppendLine($"Draw Calls: {GetDrawCall()}");
        if (trianglesRecorder is { Valid: true })
            AppendLine($"Triangles: {Abbreviate(GetTriangleCount())}");
        AppendMemory("System Memory", systemMemoryRecorder);
        AppendMemory("Total Used Memory", totalUsedMemortRecorder);
        AppendMemory("Total Reversed Memory", totalReversedMemoryRecorder);
        AppendMilliseconds("Main Thread Time", mainThreadTimeRecorder);
        AppendMilliseconds("Render Thread Time", renderThreadTimeRecorder);
        return text.ToString();
    }

    /// <summary>
    /// Taking a FormattableString delays the formatting until the invariant culture is applied, so
    /// decimal points don't depend on the system's language.
    /// </summary>
    void AppendLine(FormattableString line) => text.Append(line.ToString(CultureInfo.InvariantCulture)).Append('\n');

    void AppendMemory(string name, ProfilerRecorder? recorder)
    {
        if (recorder is { Valid: true })
            AppendLine($"{name}: {(long)(recorder.LastValue / Megabyte)} MB");
    }

    /// <summary>
    /// Converts nanoseconds to milliseconds. The sum is divided by the full capacity: after 3 of 15
    /// samples of 15,000,000 ns, the text says 3.0 ms.
    /// </summary>
    void AppendMilliseconds(string name, ProfilerRecorder? recorder)
    {
        if (recorder is { Valid: true })
            AppendLine($"{name}: {GetRecorderFrameAverage(recorder) * 1e-6:F1} ms");
    }

    /// <summary>
    /// Divides without rounding, and the limits are exclusive: 2,999,999 becomes "2m", 1,000,000
    /// becomes "1000k" and 1000 stays "1000".
    /// </summary>
    internal static string Abbreviate(long count) =>
        count > 1000000 ? $"{count / 1000000}m"
        : count > 1000 ? $"{count / 1000}k"
        : $"{count}";
}
