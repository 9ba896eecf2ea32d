namespace Engine.Rendering;

/// <summary>A pool of command buffers. Released buffers are cleared and reused.</summary>
public static class CommandBufferPool
{
    static readonly Stack<CommandBuffer> free = new();

    public static CommandBuffer Get(string name = "")
    {
        CommandBuffer buffer = free.Count > 0 ? free.Pop() : new CommandBuffer();
        buffer.name = name;
        return buffer;
    }

    public static void Release(CommandBuffer buffer)
    {
        buffer.Clear();
        free.Push(buffer);
    }
}
