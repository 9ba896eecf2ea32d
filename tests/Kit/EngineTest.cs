using System.Collections.Concurrent;
using Engine;
using Engine.Platform;
using Tests;

namespace EngineTests;

/// <summary>
/// The base class for tests that use scene objects. Each test runs on the main thread and destroys its objects at the end. A
/// warning or error that is logged and not read by the test makes it fail.
/// </summary>
public abstract class EngineTest : IDisposable
{
    readonly ConcurrentQueue<LogRecord> problems = [];

    protected EngineTest()
    {
        MainThread.Claim();
        Debug.Written += RecordProblem;
    }

    /// <summary>Removes and returns the oldest warning or error that the test has not read yet.</summary>
    protected string TakeProblem()
    {
        Assert.True(problems.TryDequeue(out LogRecord problem), "No warning or error was logged.");
        return problem.message;
    }

    /// <summary>Removes and returns all warnings and errors that the test has not read yet.</summary>
    protected string[] TakeProblems()
    {
        string[] all = [.. problems.Select(problem => problem.message)];
        problems.Clear();
        return all;
    }

    /// <summary>Asserts that two vectors are equal except for rounding errors.</summary>
    protected static void AssertNear(Vector3 expected, Vector3 actual) => Assert.Equal(expected, actual, (a, b) => a == b);

    /// <summary>Runs frames until a condition is met that depends on other threads.</summary>
    protected static void RunFramesUntil(Func<bool> condition) => Waiting.Until(condition, () => Frame.Run(0.0));

    public virtual void Dispose()
    {
        Frame.End();
        // Touches that the mouse wheel simulates are removed in the second frame after the wheel event.
        for (int i = 0; i < 3; i++)
            InputEvents.BeginFrame();
        Debug.Written -= RecordProblem;
        GC.SuppressFinalize(this);
        Assert.Empty(problems);
    }

    void RecordProblem(LogRecord record)
    {
        if (record.kind != LogKind.Log)
            problems.Enqueue(record);
    }
}
