namespace Modules.Dido;

/// <summary>A task that the event loop runs during a run or poll call.</summary>
public abstract class LoopTask
{
    private protected LoopTask() { }

    /// <summary>
    /// Runs the task. Returns false if there was nothing to do, for example because the connection was closed in the meantime;
    /// the task then does not count as a handler. An exception leaves the loop's call, so the task must restore a valid state
    /// first.
    /// </summary>
    internal abstract bool Run();
}

/// <summary>A callback that runs once. It counts as outstanding work until then.</summary>
sealed class PostedCall(_IOContext loop, Action callback) : LoopTask
{
    internal override bool Run()
    {
        try
        {
            callback.InvokeAndRelease();
            return true;
        }
        finally
        {
            loop.EndWork();
        }
    }
}
