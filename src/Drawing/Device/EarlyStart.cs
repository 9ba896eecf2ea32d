using System.Diagnostics;

namespace Engine.Rendering;

/// <summary>
/// Submits draws regularly to a software driver, which only starts to draw when it is told to. All CPU cores can then work while
/// the main thread is still recording draws. The first submission for new render targets is earlier, because the other cores are
/// usually idle then.
/// </summary>
static class EarlyStart
{
    static readonly long interval = Stopwatch.Frequency * 3 / 2000;
    static readonly long firstInterval = Stopwatch.Frequency / 2000;
    static readonly bool isNeeded = Device.Driver.IsSoftware;
    static long last;

    /// <summary>Must be called after other render targets have been bound.</summary>
    public static void NoteTargets()
    {
        if (isNeeded)
            last = Stopwatch.GetTimestamp() + firstInterval - interval;
    }

    /// <summary>Must be called after each draw.</summary>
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
