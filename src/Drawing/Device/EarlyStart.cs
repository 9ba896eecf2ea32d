using System.Diagnostics;

namespace Engine.Rendering;

/// <summary>
/// Where the processor draws, it begins only when it is told to: so that all cores work while the main thread still hands over draws,
/// they are told every few milliseconds.
/// </summary>
static class EarlyStart
{
    static readonly long interval = Stopwatch.Frequency * 3 / 1000;
    static readonly bool isNeeded = Device.Driver.IsSoftware;
    static long last;

    /// <summary>To be called after each draw.</summary>
    public static void NoteDraw()
    {
        if (!isNeeded)
            return;
        long now = Stopwatch.GetTimestamp();
        if (now - last < interval)
            return;
        last = now;
        Device.Gl.Flush();
    }
}
