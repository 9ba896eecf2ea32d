namespace Engine.Rendering;

/// <summary>
/// Records commands for the GPU. They take effect in order when the buffer is executed, and read materials, global values and
/// textures at that time. Targets, viewport, matrices, global values and keywords stay set afterwards. A buffer can be executed
/// several times, or cleared and reused.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed partial class CommandBuffer
{
    readonly CommandList commands = new();

    // The end of the last execution, and the end of the commands that Flush has run since.
    int executedEnd;
    int flushedEnd;

    public string name { get; set; } = "";

    public void Clear()
    {
        commands.Clear();
        executedEnd = flushedEnd = 0;
    }

    /// <summary>Does nothing, because all commands run in one queue.</summary>
    public void SetExecutionFlags(ExecutionFlags flags) => _ = flags;

    /// <summary>Runs all commands except those that <see cref="Flush"/> has run since the last execution.</summary>
    internal void Execute()
    {
        MainThread.Check();
        (int start, flushedEnd, executedEnd) = (flushedEnd, 0, commands.Length);
        commands.Run(start, executedEnd);
    }

    /// <summary>
    /// Runs all commands and clears the buffer, even after an exception, so that failed commands do not run again.
    /// </summary>
    internal void ExecuteAndClear()
    {
        try
        {
            Execute();
        }
        finally
        {
            Clear();
        }
    }

    /// <summary>
    /// Runs the commands that were recorded since the last execution or flush. This allows other draws between two commands of
    /// the buffer.
    /// </summary>
    internal void Flush()
    {
        MainThread.Check();
        int start = Math.Max(flushedEnd, executedEnd);
        flushedEnd = commands.Length;
        commands.Run(start, flushedEnd);
    }
}
