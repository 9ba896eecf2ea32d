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
    readonly Queue<string> kept = new();
    DateTime end;

    public HourlyFileSink(string path, bool truncate = false, int maxFiles = 0, TimeProvider? clock = null)
    {
        this.path = path;
        this.truncate = truncate;
        this.maxFiles = maxFiles;
        var now = (clock ?? TimeProvider.System).GetUtcNow().UtcDateTime;
        OpenHour(now);
        var earlier = Enumerable.Range(0, maxFiles).Select(hours => FileOf(now.AddHours(-hours))).TakeWhile(File.Exists);
        foreach (string file in earlier.Reverse())
            kept.Enqueue(file);
    }

    protected override void BeforeLine(DateTime utc, int size)
    {
        if (utc < end)
            return;
        OpenHour(utc);
        if (maxFiles == 0)
            return;
        kept.Enqueue(FileOf(utc));
        if (kept.Count > maxFiles)
            File.Delete(kept.Dequeue());
    }

    void OpenHour(DateTime utc)
    {
        Open(FileOf(utc), truncate);
        var local = utc.ToLocalTime();
        end = utc + (TimeSpan.FromHours(1) - new TimeSpan(local.TimeOfDay.Ticks % TimeSpan.TicksPerHour));
    }

    string FileOf(DateTime utc) =>
        LogFile.WithSuffix(path, utc.ToLocalTime().ToString("_yyyy-MM-dd_HH", CultureInfo.InvariantCulture));
}
