namespace Engine.Rendering;

/// <summary>
/// Records work for the device. Nothing happens until the buffer is executed; then its commands take effect in order,
/// after everything executed before, and materials, globals and textures are read as they are at that moment. Targets,
/// viewport, matrices, globals and keywords that it sets outlast it. It can be executed again, or cleared and reused.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed partial class CommandBuffer
{
    readonly CommandList list = new();

    // Up to where the last execution came, and up to where commands were run ahead of the next one.
    int executed;
    int flushed;

    public string name { get; set; } = "";

    public void Clear()
    {
        list.Clear();
        executed = flushed = 0;
    }

    /// <summary>Accepted and without effect: the device has one queue.</summary>
    public void SetExecutionFlags(ExecutionFlags flags) => _ = flags;

    /// <summary>Runs everything that the buffer holds, except what <see cref="Flush"/> has run since.</summary>
    internal void Execute()
    {
        MainThread.Check();
        (int from, flushed, executed) = (flushed, 0, list.Length);
        list.Run(from, executed);
    }

    /// <summary>Runs everything and leaves the buffer empty, even if that fails: what has failed is not tried again.</summary>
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

    /// <summary>Runs what was recorded since the last execution, so that something can take place between its commands.</summary>
    internal void Flush()
    {
        MainThread.Check();
        int from = Math.Max(flushed, executed);
        flushed = list.Length;
        list.Run(from, flushed);
    }
}
