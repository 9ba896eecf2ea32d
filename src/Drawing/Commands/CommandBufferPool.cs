namespace Engine.Rendering;

/// <summary>A pool of command buffers. Released buffers are cleared and reused.</summary>
public static class CommandBufferPool
{
    static readonly Stack<CommandBuffer> freeBuffers = new();

    public static CommandBuffer Get(string name = "")
    {
        CommandBuffer buffer = freeBuffers.Count > 0 ? freeBuffers.Pop() : new CommandBuffer();
        buffer.name = name;
        return buffer;
    }

    public static void Release(CommandBuffer buffer)
    {
        buffer.Clear();
        freeBuffers.Push(buffer);
    }
}
