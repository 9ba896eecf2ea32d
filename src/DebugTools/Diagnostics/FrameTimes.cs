using System.Diagnostics;
using Engine;

namespace VoskEngine;

/// <summary>Measures the steps of every frame while there are listeners.</summary>
static class FrameTimes
{
    /// <summary>The names of the steps, in the order of their execution.</summary>
    public static readonly string[] StepNames =
    [
        "Work from other threads",
        "UI input",
        "Updates and scripts",
        "Tweens",
        "Animation",
        "Late updates",
        "UI",
        "Rendering",
        "End of frame",
        "Present",
        "Destruction",
    ];

    const int RenderingStep = 7;
    const int PresentStep = 9;

    /// <summary>The frame stage at which each step starts.</summary>
    static readonly (FrameStage Stage, Action Callback, int Order)[] steps =
    [
        (Frame.Beginning, () => RecordTime(0), int.MinValue),
        (Frame.UIInput, () => RecordTime(1), int.MinValue),
        (Frame.UIInput, () => RecordTime(2), int.MaxValue),
        (Frame.Tweens, () => RecordTime(3), int.MinValue),
        (Frame.Animation, () => RecordTime(4), int.MinValue),
        (Frame.Animation, () => RecordTime(5), int.MaxValue),
        (Frame.UILayout, () => RecordTime(6), int.MinValue),
        (Frame.Rendering, () => RecordTime(RenderingStep), int.MinValue),
        (Frame.Rendering, () => RecordTime(RenderingStep + 1), int.MaxValue),
        (Frame.Present, () => RecordTime(PresentStep), int.MinValue),
        (Frame.Present, () => RecordTime(PresentStep + 1), int.MaxValue),
        (Frame.Ending, EndFrame, int.MaxValue),
    ];

    static readonly long[] timestamps = new long[steps.Length];
    static Action? listeners;

    /// <summary>
    /// Gets the start times of the steps in the last frame, followed by the end of the last step, as timestamps of
    /// <see cref="Stopwatch"/>.
    /// </summary>
    public static ReadOnlySpan<long> Timestamps => timestamps;

    /// <summary>
    /// Gets the time in nanoseconds from the start of the last frame until the frame was ready to be presented.
    /// </summary>
    public static long MainThreadTime => ToNanoseconds(timestamps[PresentStep] - timestamps[0]);

    /// <summary>Gets the duration of rendering in the last frame in nanoseconds.</summary>
    public static long RenderingTime => ToNanoseconds(timestamps[RenderingStep + 1] - timestamps[RenderingStep]);

    /// <summary>Adds a listener that is called at the end of each frame.</summary>
    public static void AddListener(Action listener)
    {
        if (listeners is null)
        {
            timestamps[0] = 0;
            foreach (var (stage, callback, order) in steps)
                stage.Add(callback, order);
        }
        listeners += listener;
    }

    public static void RemoveListener(Action listener)
    {
        if (listeners is null)
            return;
        listeners -= listener;
        if (listeners is null)
            foreach (var (stage, callback, _) in steps)
                stage.Remove(callback);
    }

    static void RecordTime(int step) => timestamps[step] = Stopwatch.GetTimestamp();

    static void EndFrame()
    {
        RecordTime(timestamps.Length - 1);
        // Skip a frame in which the first listener was added, because its start was not measured.
        if (timestamps[0] != 0)
            listeners?.Invoke();
    }

    static long ToNanoseconds(long ticks) => (long)(ticks * (1e9 / Stopwatch.Frequency));
}
