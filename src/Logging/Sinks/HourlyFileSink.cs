using System.Globalization;

namespace Logging;

/// <summary>
/// Writes a new file for each hour of local time, for example "a_2030-01-31_17.txt" for "a.txt". Only the last <c>maxFiles</c>
/// files are kept, or all if it is 0.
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

    /// <summary>
    /// Opens the file for an hour. Returns false if that file is already open, as in the hour that repeats when daylight saving
    /// time ends.
    /// </summary>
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
