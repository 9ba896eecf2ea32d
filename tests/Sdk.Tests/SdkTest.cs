using System.Collections.Concurrent;
using System.Diagnostics;
using Engine;
using QSDK;
using UNBridgeLib;
using Debug = Engine.Debug;

// There is one main thread, one bridge and one log for the whole program.
[assembly: CollectionBehavior(DisableTestParallelization = true)]

namespace SdkTests;

/// <summary>Base of tests that use the bridge. What is logged can be looked at; an error that nobody asked for fails the test.</summary>
public abstract class SdkTest : IDisposable
{
    readonly ConcurrentQueue<LogRecord> problems = [];

    protected ConcurrentQueue<string> Log { get; } = [];

    protected SdkTest()
    {
        MainThread.Claim();
        Debug.Logged += Note;
    }

    /// <summary>The oldest warning or error that nobody has taken yet.</summary>
    protected string TakeProblem()
    {
        Assert.True(problems.TryDequeue(out var problem), "nobody has complained");
        return problem.message;
    }

    /// <summary>Runs frames until something has happened.</summary>
    protected static void FramesUntil(Func<bool> happened)
    {
        for (long start = Stopwatch.GetTimestamp(); !happened(); Thread.Sleep(1))
        {
            Assert.True(Stopwatch.GetElapsedTime(start).TotalSeconds < 60, "nothing happened for 60 s");
            Frame.Run(0.0);
        }
    }

    public virtual void Dispose()
    {
        Debug.Logged -= Note;
        LogUtils.DEBUG = false;
        GLog.Level = QSDK.LogLevel.Info;
        GC.SuppressFinalize(this);
        Assert.Empty(problems);
    }

    void Note(LogRecord record)
    {
        Log.Enqueue(record.message);
        if (record.kind != LogKind.Log)
            problems.Enqueue(record);
    }
}
