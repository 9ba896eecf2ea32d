using Engine;

[assembly: CollectionBehavior(DisableTestParallelization = true)]

namespace EngineTests;

/// <summary>
/// Base of tests that use scene objects. Each runs on the main thread and leaves no object behind; an error in the
/// console log that it has not asked for fails it.
/// </summary>
public abstract class EngineTest : IDisposable
{
    readonly List<LogRecord> problems = [];

    protected EngineTest()
    {
        MainThread.Claim();
        Debug.Logged += Note;
    }

    /// <summary>The oldest warning or error that nobody has taken yet.</summary>
    protected string TakeProblem()
    {
        Assert.NotEmpty(problems);
        string message = problems[0].message;
        problems.RemoveAt(0);
        return message;
    }

    public virtual void Dispose()
    {
        Frame.End();
        Debug.Logged -= Note;
        GC.SuppressFinalize(this);
        Assert.Empty(problems);
    }

    void Note(LogRecord record)
    {
        if (record.kind != LogKind.Log)
            problems.Add(record);
    }
}
