using System.Diagnostics;

namespace Engine.Rendering;

/// <summary>
/// Where the processor draws, it begins only when it is told to: so that all cores work while the main thread still hands over draws,
/// they are told every few moments, and soon after something else has been bound, when they mostly have nothing else left to do.
/// </summary>
static class EarlyStart
{
    static readonly long interval = Stopwatch.Frequency * 3 / 2000;
    static readonly long firstInterval = Stopwatch.Frequency / 2000;
    static readonly bool isNeeded = Device.Driver.IsSoftware;
    static long last;

    /// <summary>To be called when other targets are bound.</summary>
    public static void NoteTargets()
    {
        if (isNeeded)
            last = Stopwatch.GetTimestamp() + firstInterval - interval;
    }

    /// <summary>To be called after each draw.</summary>
    public static void NoteDraw()
    {
        if (!isNeeded)
            return;
        long now = Stopwatch.GetTimestamp();
        if (now - last < interval)
            return;
        last = now;
        DrawBatch.Submit();
    }
}
