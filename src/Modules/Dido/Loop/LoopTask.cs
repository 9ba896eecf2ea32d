namespace Modules.Dido;

/// <summary>One thing for the event loop to run inside a run or poll call.</summary>
public abstract class LoopTask
{
    private protected LoopTask() { }

    /// <summary>
    /// Does the work. False when there turned out to be none, for example because the connection was closed meanwhile: it
    /// then does not count as a handler. An exception leaves the loop's call, so state is put right before it gets out.
    /// </summary>
    internal abstract bool Run();
}

/// <summary>A callback that runs once. It counts as outstanding work until then.</summary>
sealed class PostedCall(_IOContext loop, Action call) : LoopTask
{
    internal override bool Run()
    {
        try
        {
            call.Finish();
            return true;
        }
        finally
        {
            loop.EndWork();
        }
    }
}
