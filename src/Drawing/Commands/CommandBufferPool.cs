namespace Engine.Rendering;

/// <summary>Command buffers that are taken for a while and come back cleared.</summary>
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
