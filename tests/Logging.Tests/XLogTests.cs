/*
 * Drives the static XLog with real files, worker threads and callbacks. Most tests call SetUp,
 * log, wait for the output through Flush, Shutdown or polling, and then read the file. Callbacks
 * of asynchronous loggers are queued and run when the main thread calls LogCallbacks.Deliver or
 * Shutdown; the constructor gives the test's thread that role. Since the loggers and levels belong
 * to the process, Dispose must reset them for the next test.
 */
using System.Runtime.CompilerServices;
using Ambrix;
using Tests;
using Level = Ambrix.XLog.Level;
using Policy = Ambrix.XLog.AsyncOverflowPolicy;

namespace Logging.Tests;

/// <summary>Tests logging from the call to the file, with the loggers that the process shares.</summary>
public sealed class XLogTests : IDisposable
{
    readonly TempDirectory directory = new();

    string LogPath => directory["logs/dev.log"];

    public XLogTests() => LogCallbacks.MainThreadId = Environment.CurrentManagedThreadId;

    /// <summary>
    /// Shutdown comes first, so that no logger still writes to the directory when it is deleted.
    /// </summary>
    public void Dispose()
    {
        XLog.Shutdown();
        XLog.SetLevel(Level.Info);
        XLog.FlushOn(Level.Off);
        directory.Dispose();
    }

    [Fact]
    public void RecordsAreWrittenInClientFormat()
    {
        XLog.Info("before the first logger");
        SetUp();
        // The two calls below must stay on the next two lines, with nothing in between, as their
        // line numbers are expected in the output.
        int line = GetLineNumber() + 1;
        XLog.Info("literally {0} {}");
        XLog.Error($"unit {7, 3} at {1.5:0.00}");
        XLog.Log(Level.Critical, "from afar", "/scripts/battle.py", 12, "on_hit");
        XLog.Log("missing", Level.Critical, "nowhere", "", 1, "");
        XLog.Flush();
        string function = nameof(RecordsAreWrittenInClientFormat);
        // Only three records are expected: the one logged before a logger existed and the one for
        // the logger "missing" are dropped. The timestamp varies, so just the length of a sample
        // is used to cut it off.
        Assert.Equal(
            [
                $"[info] [client] [XLogTests.cs:{function}:{line}] [dev] literally {{0}} {{}}",
                $"[error] [client] [XLogTests.cs:{function}:{line + 1}] [dev] unit   7 at 1.50",
                "[critical] [client] [battle.py:on_hit:12] [dev] from afar",
            ],
            File.ReadLines(LogPath).Select(text => text["[2031-01-31 23:59:59.999] ".Length..])
        );
    }

    [Fact]
    public void DisabledLevelDoesNotEvaluateMessage()
    {
        SetUp();
        int evaluations = 0;
        int Evaluate() => ++evaluations;
        // The level is still Info here, so the interpolated string must not be built and its
        // expression must not run.
        XLog.Debug($"{Evaluate()}");
        Assert.Equal(0, evaluations);
        XLog.SetLevel("dev", Level.Debug);
        XLog.Debug($"{Evaluate()}");
        Assert.Equal(1, evaluations);
    }

    [Fact]
    public void InfoRecordIsWrittenWithoutFlushCall()
    {
        SetUp();
        XLog.SetPattern("%v");
        XLog.Info("soon there");
        // SetUp flushes from Info upwards, so the worker writes the record unasked. A new FileInfo
        // is needed for each check because an instance caches the length. The file must already
        // exist, as Length throws otherwise.
        SpinWait.SpinUntil(() => new FileInfo(LogPath).Length > 0, 60_000);
        Assert.Equal("soon there\n", File.ReadAllText(LogPath));
    }

    [Fact]
    public void ErrorRecordIsWrittenBeforeCallReturns()
    {
        SetUp();
        XLog.SetPattern("%v");
        // With flushing by level turned off, only the error call itself can bring the lines to
        // disk. It also has to bring the earlier "before" record, which is ahead of it in the
        // queue.
        XLog.FlushOn(Level.Off);
        for (int i = 0; i < 5; i++)
        {
            XLog.Info($"before {i}");
            XLog.Error($"error {i}");
            Assert.EndsWith($"before {i}\nerror {i}\n", File.ReadAllText(LogPath));
        }
        // An error that is repeated in every frame does not block the caller each time.
        Thread.Sleep(1100);
        // This text was already logged in the loop. After the pause of 1.1 s it must be on disk
        // again when the call returns.
        XLog.Error("error 0");
        Assert.EndsWith("error 4\nerror 0\n", File.ReadAllText(LogPath));
    }

    [Fact]
    public void CallbackDoesNotReceiveRecordsItLogs()
    {
        var received = new List<string>();
        void OnRecord(Level level, string text)
        {
            received.Add(text);
            XLog.Info($"heard {text}");
        }
        XLog.CreateAsync("dev", LogPath, OnRecord, Policy.Block);
        XLog.SetDefaultLogger("dev");
        XLog.SetPattern("%v");
        XLog.Info("one");
        // Several rounds would expose an endless loop, in which the callback hears its own "heard
        // one". The text passed to the callback ends with a line break and the formatter adds
        // another, hence the empty line in the file.
        for (int i = 0; i < 3; i++)
        {
            XLog.Flush();
            LogCallbacks.Deliver();
        }
        Assert.Equal(["one\n"], received);
        Assert.Equal("one\nheard one\n\n", File.ReadAllText(LogPath));
    }

    [Fact]
    public void ConcurrentRecordsAreCompleteAfterShutdown()
    {
        const int Threads = 6;
        const int Records = 15_000;
        // The queue holds 102400 records and drops the oldest when full. The 6 * 15000 = 90000
        // records fit even if the worker does not run at all, so a missing line is a real loss.
        SetUp();
        XLog.SetPattern("%v");
        string longMessage = new('x', 100_000);
        var threads = Enumerable.Range(0, Threads).Select(thread => new Thread(() => Write(thread))).ToList();
        threads.ForEach(thread => thread.Start());
        threads.ForEach(thread => thread.Join());
        XLog.Shutdown();

        int[] next = new int[Threads];
        foreach (string text in File.ReadLines(LogPath))
        {
            string[] parts = text.Split(' ');
            int thread = int.Parse(parts[0]);
            // Threads may interleave, but the records of one thread must appear in order and
            // without gaps.
            Assert.Equal(next[thread]++, int.Parse(parts[1]));
            Assert.Equal(parts[1].EndsWith("000") ? longMessage : "short", parts[2]);
        }
        Assert.All(next, count => Assert.Equal(Records, count));

        void Write(int thread)
        {
            for (int i = 0; i < Records; i++)
                XLog.Info($"{thread} {i} {(i % 1000 == 0 && i > 0 ? longMessage : "short")}");
        }
    }

    [Theory]
    [InlineData(Policy.OverrunOldest, new[] { "0", "3", "4", "5", "6" })]
    [InlineData(Policy.Block, new[] { "0", "1", "2", "3", "4", "5", "6" })]
    public void FullQueueDropsOldestOrBlocksByPolicy(Policy policy, string[] expected)
    {
        var sink = new BlockingSink();
        using var pool = new WorkerPool(queueSize: 4, threadCount: 1);
        var logger = new AsyncLogger("slow", pool, policy, sink);
        Log(0);
        // Record 0 must have left the queue before the writer starts, or it would take up one of
        // the four places. Then 1 to 4 fill the queue. OverrunOldest replaces 1 and 2 with 5 and
        // 6, while Block makes the writer wait at 5.
        sink.WriteStarted.Wait();
        var writer = new Thread(() =>
        {
            for (int i = 1; i <= 6; i++)
                Log(i);
        });
        writer.Start();
        if (policy == Policy.OverrunOldest)
            Assert.True(writer.Join(60_000));
        else
            Assert.False(writer.Join(100));
        sink.Released.Set();
        writer.Join();
        logger.Flush();
        Assert.Equal(expected, sink.Messages);

        void Log(int number) => logger.Log(Level.Info, number.ToString(), "", 1, "");
    }

    [Fact]
    public void UnwritableFileDoesNotDisableOtherSinks()
    {
        File.WriteAllText(directory["file"], "");
        var received = new List<(Level, string)>();
        TextWriter console = Console.Error;
        var errorOutput = new StringWriter();
        Console.SetError(errorOutput);
        // The parent "file" is a regular file, so the log file cannot be created. The error goes
        // to the console, which is redirected just for this call.
        XLog.Create("a", directory["file/x.log"], (level, text) => received.Add((level, text)));
        Console.SetError(console);
        XLog.SetPattern("a", "%v");
        XLog.Log("a", Level.Warn, "still here", "", 0, "");
        Assert.Equal([(Level.Warn, "still here\n")], received);
        Assert.Contains("cannot open the log file", errorOutput.ToString());
    }

    [Fact]
    public void CallbacksRunOnMainThreadAndDuplicateLoggerIsIgnored()
    {
        var received = new List<string>();
        XLog.CreateAsync("a", null, (_, text) => received.Add($"{Environment.CurrentManagedThreadId} {text}"), Policy.Block);
        XLog.CreateAsync("a", LogPath, null, Policy.Block);
        XLog.SetDefaultLogger("a");
        // An unknown name leaves the default logger "a" in place.
        XLog.SetDefaultLogger("missing");
        XLog.SetPattern("%v");
        XLog.Info("one");
        XLog.Flush();
        // Flush hands the record to the callback queue but does not run the callback.
        Assert.Empty(received);
        LogCallbacks.Deliver();
        XLog.Info("two");
        // Shutdown has to deliver "two" itself, as no Deliver call follows.
        XLog.Shutdown();
        int threadId = Environment.CurrentManagedThreadId;
        Assert.Equal([$"{threadId} one\n", $"{threadId} two\n"], received);
        Assert.False(File.Exists(LogPath) && new FileInfo(LogPath).Length > 0);
    }

    /// <summary>
    /// Creates the asynchronous logger "dev" with a single worker, which keeps records in the order
    /// of the queue.
    /// </summary>
    void SetUp()
    {
        XLog.InitThreadPool(102400, 1);
        XLog.CreateAsync("dev", LogPath, null, Policy.OverrunOldest);
        XLog.SetDefaultLogger("dev");
        XLog.SetPattern("[%Y-%m-%d %H:%M:%S.%e] [%l] [client] [%s:%!:%#] [%n] %v");
        XLog.FlushOn(Level.Info);
    }

    static int GetLineNumber([CallerLineNumber] int line = 0) => line;

    /// <summary>A sink that blocks its worker thread at the first record until <see cref="Released"/> is set.</summary>
    sealed class BlockingSink : Sink
    {
        public readonly ManualResetEventSlim WriteStarted = new();
        public readonly ManualResetEventSlim Released = new();
        public readonly List<string> Messages = [];

        public override void Write(in LogRecord record)
        {
            // The text is a span that cannot be stored in a list, so it is decoded here, before
            // the thread blocks. Released stays set once it is set, so later records pass without
            // waiting.
            Messages.Add(System.Text.Encoding.UTF8.GetString(record.Text));
            WriteStarted.Set();
            Released.Wait();
        }
    }
}
