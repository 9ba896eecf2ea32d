namespace Engine.Rendering;

/// <summary>
/// A place in the stream of commands that another queue can wait for. There is one queue, which runs in order, so
/// whatever waits for a fence has it behind it already.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public readonly record struct GraphicsFence(long Number);

[Flags]
public enum ExecutionFlags
{
    None = 0,
    AsyncCompute = 2,
}

public enum QueuePriority
{
    Default = 0,
    Background = 1,
    Urgent = 2,
}
