using System.Diagnostics;

namespace Engine.Rendering;

/// <summary>
/// Submits draws regularly to a software driver, which does not start to draw until the draws are submitted. All CPU cores can
/// then work while the main thread is still recording draws. The first submission for new render targets is earlier, because the
/// other cores are usually idle then.
/// </summary>
static class SubmissionScheduler
{
    static readonly long interval = Stopwatch.Frequency * 3 / 2000;
    static readonly long firstInterval = Stopwatch.Frequency / 2000;
    static readonly bool isEnabled = Device.Driver.IsSoftware;
    static long lastSubmission;

    /// <summary>Must be called after other render targets have been bound.</summary>
    public static void OnTargetsChanged()
    {
        if (isEnabled)
            lastSubmission = Stopwatch.GetTimestamp() + firstInterval - interval;
    }

    /// <summary>Must be called after each draw.</summary>
    public static void OnDraw()
    {
        if (!isEnabled)
            return;
        long now = Stopwatch.GetTimestamp();
        if (now - lastSubmission < interval)
            return;
        lastSubmission = now;
        DrawBatch.Submit();
    }
}
