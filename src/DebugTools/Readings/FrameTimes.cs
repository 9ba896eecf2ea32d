using System.Diagnostics;
using Engine;

namespace VoskEngine;

/// <summary>Measures the steps of every frame while there are listeners.</summary>
static class FrameTimes
{
    /// <summary>The names of the steps, in the order of their execution.</summary>
    public static readonly string[] Parts =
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

    const int Rendering = 7;
    const int Present = 9;

    /// <summary>The frame event at which each step starts.</summary>
    static readonly (FramePlace Place, Action Note, int Order)[] steps =
    [
        (Frame.Beginning, () => Note(0), int.MinValue),
        (Frame.UIInput, () => Note(1), int.MinValue),
        (Frame.UIInput, () => Note(2), int.MaxValue),
        (Frame.Tweens, () => Note(3), int.MinValue),
        (Frame.Animation, () => Note(4), int.MinValue),
        (Frame.Animation, () => Note(5), int.MaxValue),
        (Frame.UILayout, () => Note(6), int.MinValue),
        (Frame.Rendering, () => Note(Rendering), int.MinValue),
        (Frame.Rendering, () => Note(Rendering + 1), int.MaxValue),
        (Frame.Present, () => Note(Present), int.MinValue),
        (Frame.Present, () => Note(Present + 1), int.MaxValue),
        (Frame.Ending, EndFrame, int.MaxValue),
    ];

    static readonly long[] marks = new long[steps.Length];
    static Action? listeners;

    /// <summary>
    /// Gets the start times of the steps in the last frame, followed by the end of the last step, as timestamps of
    /// <see cref="Stopwatch"/>.
    /// </summary>
    public static ReadOnlySpan<long> Marks => marks;

    /// <summary>
    /// Gets the duration of the last frame in nanoseconds, without the time that the window waits for the screen.
    /// </summary>
    public static long MainThread => Nanoseconds(marks[Present] - marks[0]);

    /// <summary>Gets the duration of rendering in the last frame in nanoseconds.</summary>
    public static long Drawing => Nanoseconds(marks[Rendering + 1] - marks[Rendering]);

    /// <summary>Adds a listener that is called at the end of each frame.</summary>
    public static void Add(Action listener)
    {
        if (listeners is null)
        {
            marks[0] = 0;
            foreach (var (place, note, order) in steps)
                place.Add(note, order);
        }
        listeners += listener;
    }

    public static void Remove(Action listener)
    {
        if (listeners is null)
            return;
        listeners -= listener;
        if (listeners is null)
            foreach (var (place, note, _) in steps)
                place.Remove(note);
    }

    static void Note(int part) => marks[part] = Stopwatch.GetTimestamp();

    static void EndFrame()
    {
        Note(marks.Length - 1);
        // Skip a frame in which the first listener was added, because its start was not measured.
        if (marks[0] != 0)
            listeners?.Invoke();
    }

    static long Nanoseconds(long ticks) => (long)(ticks * (1e9 / Stopwatch.Frequency));
}
