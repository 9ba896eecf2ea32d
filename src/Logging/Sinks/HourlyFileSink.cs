using System.Globalization;

namespace Logging;

/// <summary>
/// Begins a file every hour of local time, "a_2030-01-31_17.txt" for "a.txt", and keeps the last few of them, or all
/// when <c>maxFiles</c> is 0.
/// </summary>
public sealed class HourlyFileSink : FileSink
{
    readonly string path;
    readonly bool truncate;
    readonly int maxFiles;
    readonly TimeProvider clock;
    readonly Queue<string> kept = new();
    string? current;
    DateTime end;

    public HourlyFileSink(string path, bool truncate = false, int maxFiles = 0, TimeProvider? clock = null)
    {
        this.path = path;
        this.truncate = truncate;
        this.maxFiles = maxFiles;
        this.clock = clock ?? TimeProvider.System;
        DateTime now = this.clock.GetUtcNow().UtcDateTime;
        OpenHour(now);
        var earlier = Enumerable.Range(0, maxFiles).Select(hours => FileOf(now.AddHours(-hours))).TakeWhile(File.Exists);
        foreach (string file in earlier.Distinct().Reverse())
            kept.Enqueue(file);
    }

    protected override void BeforeLine(DateTime utc, int size)
    {
        if (utc < end)
            return;
        if (!OpenHour(utc) || maxFiles == 0)
            return;
        kept.Enqueue(FileOf(utc));
        if (kept.Count > maxFiles)
            File.Delete(kept.Dequeue());
    }

    /// <summary>Whether another file began: the hour that comes twice when the clocks are set back has only one.</summary>
    bool OpenHour(DateTime utc)
    {
        string file = FileOf(utc);
        bool isAnother = file != current;
        if (isAnother)
            Open(file, truncate);
        current = file;
        end = utc + (TimeSpan.FromHours(1) - new TimeSpan(Local(utc).TimeOfDay.Ticks % TimeSpan.TicksPerHour));
        return isAnother;
    }

    string FileOf(DateTime utc) => LogFile.WithSuffix(path, Local(utc).ToString("_yyyy-MM-dd_HH", CultureInfo.InvariantCulture));

    DateTime Local(DateTime utc) => TimeZoneInfo.ConvertTimeFromUtc(utc, clock.LocalTimeZone);
}
