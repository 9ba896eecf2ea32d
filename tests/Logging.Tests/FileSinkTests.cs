/*
 * Checks the file sinks against real files in a temporary directory, which each test gets for
 * itself because xUnit creates a new instance of the class per test. The tests of sharing and size
 * rotation write through a Logger that flushes each record, so they can read the files at once.
 * The hourly tests write records straight to the sink and call Flush themselves. Their clocks
 * stand still, so the time in the record is what moves the sink to another hour.
 */
using System.Globalization;
using Tests;
using Level = Ambrix.XLog.Level;

namespace Logging.Tests;

public sealed class FileSinkTests : IDisposable
{
    readonly TempDirectory directory = new();

    public void Dispose() => directory.Dispose();

    [Fact]
    public void SinksSharingFileLoseNoLines()
    {
        string path = directory["new/shared.log"];
        Logger a = CreateLogger(new FileSink(path));
        Logger b = CreateLogger(new FileSink(path));
        for (int i = 0; i < 3; i++)
        {
            Log(a, $"a{i}");
            Log(b, $"b{i}");
        }
        Assert.Equal(["a0", "b0", "a1", "b1", "a2", "b2"], File.ReadLines(path));

        // The third sink empties the file while logger a is still in use. The next line of a must
        // land directly after "c", not at the offset that a had reached before.
        Log(CreateLogger(new FileSink(path, truncate: true)), "c");
        Log(a, "a3");
        Assert.Equal(["c", "a3"], File.ReadLines(path));
    }

    [Fact]
    public void RotationBySizeDeletesOldestFile()
    {
        string path = directory["a.b.txt"];
        // With its line break, "one" and "two" take 4 bytes each and fit into 8 together. After
        // that no two neighbours fit: "three" and "four" need 6 + 5 = 11 bytes, "four" and "five"
        // 10. The last three lines therefore end up in files of their own, and the oldest text is
        // deleted.
        Logger log = CreateLogger(new RotatingFileSink(path, maxSize: 8, maxFiles: 2));
        foreach (string text in new[] { "one", "two", "three", "four", "five" })
            Log(log, text);
        Assert.Equal("five\n", File.ReadAllText(path));
        Assert.Equal("four\n", File.ReadAllText(directory["a.b.1.txt"]));
        Assert.Equal("three\n", File.ReadAllText(directory["a.b.2.txt"]));
        Assert.Equal(3, Directory.GetFiles(directory.Path).Length);

        // "five" has 5 bytes and "six" needs 4, but rotateOnOpen moves the existing files on
        // before the first write in any case, which pushes out "three".
        Log(CreateLogger(new RotatingFileSink(path, maxSize: 8, maxFiles: 2, rotateOnOpen: true)), "six");
        Assert.Equal(
            ["six", "five", "four"],
            new[] { "a.b.txt", "a.b.1.txt", "a.b.2.txt" }.Select(name => File.ReadAllText(directory[name]).Trim())
        );
    }

    [Fact]
    public void HourlySinkKeepsOnlyNewestFiles()
    {
        DateTime now = new NoonClock().GetUtcNow().UtcDateTime;
        string GetPath(int hours) =>
            Path.Combine(
                directory.Path,
                "h" + now.AddHours(hours).ToLocalTime().ToString("_yyyy-MM-dd_HH", CultureInfo.InvariantCulture) + ".log"
            );
        // A file from before the sink was created counts towards maxFiles too. Of the hours -1 to
        // 2, only 1 and 2 may remain.
        File.WriteAllText(GetPath(-1), "earlier\n");
        var sink = new HourlyFileSink(directory["h.log"], maxFiles: 2, clock: new NoonClock());
        sink.SetPattern("%v");
        for (int hour = 0; hour < 3; hour++)
            sink.Write(CreateRecord(now.AddHours(hour)));
        sink.Flush();
        Assert.Equal([GetPath(1), GetPath(2)], Directory.GetFiles(directory.Path).Order());
    }

    [Fact]
    public void RepeatedHourAtClockChangeUsesOneFile()
    {
        DateTime first = new RepeatedHourClock().GetUtcNow().UtcDateTime;
        // 00:10 and 01:10 UTC are both 02:10 in Berlin, so both records belong to one file name.
        // If the sink opened the file again for the second record, truncate would erase the first
        // "now".
        var sink = new HourlyFileSink(directory["h.log"], truncate: true, maxFiles: 1, clock: new RepeatedHourClock());
        sink.SetPattern("%v");
        foreach (int hour in new[] { 0, 1 })
            sink.Write(CreateRecord(first.AddHours(hour)));
        sink.Flush();
        Assert.Equal("now\nnow\n", File.ReadAllText(directory["h_2030-10-27_02.log"]));
    }

    static LogRecord CreateRecord(DateTime utc) =>
        new()
        {
            Level = Level.Info,
            Utc = utc,
            ThreadId = 1,
            Logger = "",
            Location = default,
            Text = "now"u8,
        };

    /// <summary>
    /// A clock that is fixed at 02:10 on the day when summer time ends, before the hour from 02:00 to 03:00 is repeated.
    /// </summary>
    sealed class RepeatedHourClock : TimeProvider
    {
        public override DateTimeOffset GetUtcNow() => new(2030, 10, 27, 0, 10, 0, TimeSpan.Zero);

        public override TimeZoneInfo LocalTimeZone => TimeZoneInfo.FindSystemTimeZoneById("Europe/Berlin");
    }

    /// <summary>A clock that is fixed at 12:10 UTC on a day without a clock change in any time zone.</summary>
    sealed class NoonClock : TimeProvider
    {
        public override DateTimeOffset GetUtcNow() => new(2030, 1, 15, 12, 10, 0, TimeSpan.Zero);
    }

    /// <summary>
    /// Flushing from Info upwards puts each line on disk before Log returns. The pattern "%v"
    /// leaves only the text and a line break, which keeps file sizes easy to count.
    /// </summary>
    static Logger CreateLogger(Sink sink)
    {
        var logger = new Logger("", sink) { FlushLevel = Level.Info };
        logger.SetPattern("%v");
        return logger;
    }

    static void Log(Logger logger, string text) => logger.Log(Level.Info, text, null, 0, null);
}
