/*
 * Times three log workloads and, if it can be built, runs a small spdlog program after them in
 * each round, so that both loggers meet the same disturbances. Run creates a temporary directory
 * for the log files and the compiled program, sets up the logger, and clears everything away even
 * if a measurement throws. Compare gathers a call time and a file time per case and round, which
 * come from MeasureLog for the own logger and from RunReference for spdlog. It reports the
 * shortest of them, with ratios only if the reference could be compiled.
 */
using System.Diagnostics;
using System.Globalization;
using Ambrix;

namespace Benchmarks.Logging;

/// <summary>
/// Measures the time of a log call and the time until many records are in the file, compared to the asynchronous logger of
/// spdlog. Both loggers run alternately, because only the ratio of their times is reliable if other processes are running.
/// </summary>
public sealed class LogCalls : Benchmark
{
    const int Rounds = 7;
    /// <summary>
    /// The record counts must be multiples of this, because Write always finishes a batch: 30
    /// records would become 40.
    /// </summary>
    const int BatchSize = 20;

    string directory = "";

    public override void Run()
    {
        directory = Directory.CreateTempSubdirectory("log-calls-").FullName;
        try
        {
            SetUp();
            Compare(BuildReference());
        }
        finally
        {
            // The logger is stopped before the directory that contains its log file is deleted.
            XLog.Shutdown();
            Directory.Delete(directory, recursive: true);
        }
    }

    void Compare(string? referencePath)
    {
        var ownResults = new Dictionary<string, List<(double Call, double File)>>();
        var referenceResults = new Dictionary<string, List<(double Call, double File)>>();
        // Two rounds come on top of the measured ones; their own results go into a dictionary that
        // is dropped.
        for (int round = 0; round < Rounds + 2; round++)
        {
            // The first rounds are a warm-up.
            var results = round < 2 ? [] : ownResults;
            // The record count applies to each thread and frame: the first two cases write 100,000
            // records each, the third 200 x 20 = 4,000.
            Add(results, "burst", MeasureLog(threads: 1, frames: 1, records: 100_000));
            Add(results, "threads", MeasureLog(threads: 4, frames: 1, records: 25_000));
            Add(results, "frames", MeasureLog(threads: 1, frames: 200, records: 20));
            if (referencePath is not null)
                RunReference(referencePath, referenceResults);
        }
        ReportCase("burst", "time of a log call, 100,000 in a row", 0.5);
        ReportCase("threads", "time of a log call, four threads", 0.8);
        ReportCase("frames", "time of a log call, 20 per millisecond", 0.5);
        if (referencePath is not null)
            Report(
                "time until 100,000 records are in the file, relative to spdlog",
                GetShortestTime(ownResults["burst"], r => r.File) / GetShortestTime(referenceResults["burst"], r => r.File),
                "x",
                1
            );
        ReportSkippedCall();

        // The name must match a key passed to Add and the first word of a line from the reference,
        // or the lookup throws. The goal applies to the ratio, so without a reference there is
        // none.
        void ReportCase(string name, string description, double goal)
        {
            Report(description, GetShortestTime(ownResults[name], r => r.Call), "ns");
            if (referencePath is not null)
                Report(
                    "    relative to spdlog",
                    GetShortestTime(ownResults[name], r => r.Call) / GetShortestTime(referenceResults[name], r => r.Call),
                    "x",
                    goal
                );
        }
    }

    void ReportSkippedCall()
    {
        int cell = 0;
        // One call makes 1,000 log calls, so the results below are divided by 1,000. SetUp sets no
        // level, so the case depends on the logger's default level excluding Debug.
        void LogBelowLevel()
        {
            for (int i = 0; i < 1000; i++)
                XLog.Debug($"unit {cell++} moved");
        }
        // Call it first without measuring, until the runtime has optimized the code.
        Measure(LogBelowLevel, callsPerRound: 100);
        // The runtime recompiles hot methods in the background; the pause gives it time to finish
        // before the second measurement.
        Thread.Sleep(500);
        var (time, bytes) = Measure(LogBelowLevel, callsPerRound: 100);
        Report("time of a call below the log level", time / 1000, "ns", 3);
        Report("    managed memory", bytes / 1000, "bytes per call", 0);
        (_, bytes) = Measure(() => XLog.Info($"unit {cell++} moved"), callsPerRound: 1000);
        Report("managed memory of a written call", bytes, "bytes per call", 0);
    }

    (double Call, double File) MeasureLog(int threads, int frames, int records)
    {
        // Each thread writes only its own element, so no lock is needed, and Join makes the values
        // visible before they are averaged.
        double[] times = new double[threads];
        long start = Stopwatch.GetTimestamp();
        var callers = Enumerable
            .Range(0, threads)
            .Select(caller => new Thread(() => times[caller] = Write(frames, records)))
            .ToList();
        callers.ForEach(caller => caller.Start());
        callers.ForEach(caller => caller.Join());
        // The flush counts towards the total but not towards the call times, which end with the
        // last log call of each thread.
        XLog.Flush();
        double total = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        // Each thread's sum covers its frames x records calls. An average of 5,000,000 ns with 1
        // frame and 25,000 records gives 200 ns per call.
        return (times.Average() / frames / records, total);
    }

    static double Write(int frames, int records)
    {
        double totalTime = 0;
        for (int frame = 0; frame < frames; frame++)
        {
            // The pause lies outside the timed span, so it spreads the batches over time without
            // adding to the call time.
            if (frames > 1)
                Thread.Sleep(1);
            long batchStart = Stopwatch.GetTimestamp();
            for (int i = 0; i < records; i += BatchSize)
                WriteBatch(i);
            totalTime += Stopwatch.GetElapsedTime(batchStart).TotalNanoseconds;
        }
        return totalTime;
    }

    /// <summary>
    /// Writes several records. It is a separate method, so that it is called often enough for the runtime to optimize it.
    /// </summary>
    static void WriteBatch(int first)
    {
        // Adding 100,000 keeps the unit number at six digits for all indexes up to 99,999. The
        // mask wraps the cell number, so 5,000 becomes 904.
        for (int i = first; i < first + BatchSize; i++)
            XLog.Info($"unit {100000 + i} moved to cell {i & 4095} of the tile mesh");
    }

    void SetUp()
    {
        XLog.InitThreadPool(102400, 1);
        XLog.CreateAsync("dev", Path.Combine(directory, "ours.log"), null, XLog.AsyncOverflowPolicy.OverrunOldest);
        // The default logger is chosen by name, so it must have been created under that name
        // before.
        XLog.SetDefaultLogger("dev");
        XLog.SetPattern("[%Y-%m-%d %H:%M:%S.%e] [%l] [client] [%s:%!:%#] [%n] %v");
        XLog.FlushOn(XLog.Level.Info);
    }

    /// <summary>Compiles the program that measures spdlog and returns its path, or null if it cannot be compiled.</summary>
    string? BuildReference()
    {
        string program = Path.Combine(directory, "peer");
        string source = Path.Combine(AppContext.BaseDirectory, "Logging", "spdlog_peer.cpp");
        try
        {
            using Process compiler = Process.Start(
                new ProcessStartInfo(
                    "g++",
                    [
                        "-O3",
                        "-DNDEBUG",
                        "-std=c++17",
                        "-DSPDLOG_COMPILED_LIB",
                        "-DSPDLOG_FMT_EXTERNAL",
                        source,
                        "-o",
                        program,
                        "-lspdlog",
                        "-lfmt",
                        "-pthread",
                    ]
                )
                {
                    RedirectStandardError = true,
                }
            )!;
            // The error output is read to its end before waiting, because a compiler that fills
            // the pipe would block and never exit.
            compiler.StandardError.ReadToEnd();
            compiler.WaitForExit();
            if (compiler.ExitCode == 0)
                return program;
        }
        catch (System.ComponentModel.Win32Exception) { }
        // Reached if g++ cannot be started and also if it returns an error. The null makes Compare
        // leave out the ratios.
        Console.WriteLine("  No comparison with spdlog: g++ or libspdlog-dev is missing.");
        return null;
    }

    void RunReference(string referencePath, Dictionary<string, List<(double Call, double File)>> results)
    {
        using Process process = Process.Start(
            new ProcessStartInfo(referencePath, [Path.Combine(directory, "theirs.log")]) { RedirectStandardOutput = true }
        )!;
        while (process.StandardOutput.ReadLine() is { } line)
        {
            // A line holds the case, the nanoseconds per call and the milliseconds until the file
            // is written, such as "burst 95.2 110.4". The units must match those of MeasureLog,
            // because the values are divided by each other.
            string[] fields = line.Split(' ');
            Add(results, fields[0], (Parse(fields[1]), Parse(fields[2])));
        }
        process.WaitForExit();
    }

    static void Add(Dictionary<string, List<(double, double)>> results, string name, (double, double) result)
    {
        if (!results.TryGetValue(name, out var list))
            results[name] = list = [];
        list.Add(result);
    }

    /// <summary>Returns the shortest time, because other processes can only slow a round down.</summary>
    static double GetShortestTime(List<(double Call, double File)> results, Func<(double Call, double File), double> selector) =>
        results.Min(selector);

    /// <summary>
    /// With the current culture, a German system would read "12.5" as 125.
    /// </summary>
    static double Parse(string text) => double.Parse(text, CultureInfo.InvariantCulture);
}
