using System.Collections.Concurrent;
using Engine;
using Engine.Platform;
using Tests;

namespace EngineTests;

/// <summary>
/// Base of tests that use scene objects. Each runs on the main thread and leaves no object behind; an error in the
/// console log that it has not asked for fails it.
/// </summary>
public abstract class EngineTest : IDisposable
{
    readonly ConcurrentQueue<LogRecord> problems = [];

    protected EngineTest()
    {
        MainThread.Claim();
        Debug.Written += Note;
    }

    /// <summary>The oldest warning or error that nobody has taken yet.</summary>
    protected string TakeProblem()
    {
        Assert.True(problems.TryDequeue(out LogRecord problem), "nobody has complained");
        return problem.message;
    }

    /// <summary>All warnings and errors that nobody has taken yet.</summary>
    protected string[] TakeProblems()
    {
        string[] all = [.. problems.Select(problem => problem.message)];
        problems.Clear();
        return all;
    }

    /// <summary>Compares but for rounding. A failure shows both values.</summary>
    protected static void AssertNear(Vector3 expected, Vector3 actual) => Assert.Equal(expected, actual, (a, b) => a == b);

    /// <summary>Runs frames until something has happened that other threads are at work on.</summary>
    protected static void FramesUntil(Func<bool> happened) => Waiting.Until(happened, () => Frame.Run(0.0));

    public virtual void Dispose()
    {
        Frame.End();
        // Fingers that the wheel has made go with the second frame after it.
        for (int i = 0; i < 3; i++)
            InputEvents.BeginFrame();
        Debug.Written -= Note;
        GC.SuppressFinalize(this);
        Assert.Empty(problems);
    }

    void Note(LogRecord record)
    {
        if (record.kind != LogKind.Log)
            problems.Enqueue(record);
    }
}
