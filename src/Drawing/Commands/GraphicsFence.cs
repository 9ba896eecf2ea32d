namespace Engine.Rendering;

/// <summary>
/// A position in the command stream. All commands run in order in one queue, so waiting for a fence is never necessary.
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
