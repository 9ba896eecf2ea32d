namespace Engine.Rendering;

/// <summary>
/// Records work for the device. Nothing happens until the buffer is executed; then its commands take effect in order,
/// after everything executed before, and materials, globals and textures are read as they are at that moment. Targets,
/// viewport, matrices, globals and keywords that it sets outlast it. It can be executed again, or cleared and reused.
/// </summary>
public sealed partial class CommandBuffer
{
    public string name { get; set; } = "";

    public void Clear() => throw new NotImplementedException();

    public void SetExecutionFlags(ExecutionFlags flags) => throw new NotImplementedException();
}
