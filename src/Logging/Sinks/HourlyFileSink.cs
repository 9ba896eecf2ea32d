using System.Globalization;

namespace Logging;

/// <summary>
/// Writes a new file for each hour of local time, for example "a_2030-01-31_17.txt" for "a.txt". Only the last <c>maxFiles</c>
/// files are kept; 0 keeps all files. Files of a previous run are deleted only if every hour since then has a file.
/// </summary>
public sealed class HourlyFileSink : FileSink
{
    readonly string path;
    readonly bool truncate;
    readonly int maxFiles;
    readonly TimeProvider clock;
    readonly Queue<string> keptFiles = new();
    string? currentFile;
    DateTime hourEnd;

    public HourlyFileSink(string path, bool truncate = false, int maxFiles = 0, TimeProvider? clock = null)
    {
        this.path = path;
        this.truncate = truncate;
        this.maxFiles = maxFiles;
        this.clock = clock ?? TimeProvider.System;
        DateTime now = this.clock.GetUtcNow().UtcDateTime;
        OpenHour(now);
        var earlier = Enumerable.Range(0, maxFiles).Select(hours => GetPath(now.AddHours(-hours))).TakeWhile(File.Exists);
        foreach (string file in earlier.Distinct().Reverse())
            keptFiles.Enqueue(file);
    }

    protected override void BeforeLine(DateTime utc, int size)
    {
        if (utc < hourEnd)
            return;
        if (!OpenHour(utc) || maxFiles == 0)
            return;
        keptFiles.Enqueue(GetPath(utc));
        if (keptFiles.Count > maxFiles)
            File.Delete(keptFiles.Dequeue());
    }

    /// <summary>
    /// Opens the file for an hour. Returns false if that file is already open, as in the hour that repeats when daylight saving
    /// time ends.
    /// </summary>
    bool OpenHour(DateTime utc)
    {
        string file = GetPath(utc);
        bool isNewFile = file != currentFile;
        if (isNewFile)
            Open(file, truncate);
        currentFile = file;
        hourEnd = utc + (TimeSpan.FromHours(1) - new TimeSpan(ToLocalTime(utc).TimeOfDay.Ticks % TimeSpan.TicksPerHour));
        return isNewFile;
    }

    string GetPath(DateTime utc) =>
        LogFile.WithSuffix(path, ToLocalTime(utc).ToString("_yyyy-MM-dd_HH", CultureInfo.InvariantCulture));

    DateTime ToLocalTime(DateTime utc) => TimeZoneInfo.ConvertTimeFromUtc(utc, clock.LocalTimeZone);
}
