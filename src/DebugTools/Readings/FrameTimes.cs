using System.Diagnostics;
using Engine;

namespace VoskEngine;

/// <summary>Measures the parts of every frame for as long as somebody wants to know.</summary>
static class FrameTimes
{
    /// <summary>One after the other, from the beginning of the frame.</summary>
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

    /// <summary>Where in the frame each part begins.</summary>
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

    /// <summary>When the parts of the last frame began, and when the last one ended, by the clock of <see cref="Stopwatch"/>.</summary>
    public static ReadOnlySpan<long> Marks => marks;

    /// <summary>In nanoseconds, without the time that the window waits for the screen.</summary>
    public static long MainThread => Nanoseconds(marks[Present] - marks[0]);

    /// <summary>In nanoseconds.</summary>
    public static long Drawing => Nanoseconds(marks[Rendering + 1] - marks[Rendering]);

    /// <summary>Has the listener called at the end of each frame.</summary>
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
        // The first listener may have come in the midst of this frame.
        if (marks[0] != 0)
            listeners?.Invoke();
    }

    static long Nanoseconds(long ticks) => (long)(ticks * (1e9 / Stopwatch.Frequency));
}
