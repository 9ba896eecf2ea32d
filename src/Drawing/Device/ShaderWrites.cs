using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// OpenGL does not order a shader's own writes to textures and buffers before later commands. Whoever lets a shader write
/// notes the number of that write in the resource; whoever uses the resource afterwards asks here for the barrier, which
/// covers all writes up to now.
/// </summary>
static class ShaderWrites
{
    static long last;
    static long settled;

    /// <summary>The number of the shader run that is about to write.</summary>
    public static long Begin() => ++last;

    /// <summary>
    /// To be called after a compute shader's run. Where the processor draws, a barrier waits for all that it was given to draw: it comes
    /// now, before there is more.
    /// </summary>
    public static void NoteRun()
    {
        if (Device.Driver.IsSoftware)
            Settle(last);
    }

    public static void Settle(long write)
    {
        if (write <= settled)
            return;
        Device.Gl.MemoryBarrier(MemoryBarrierMask.AllBarrierBits);
        settled = last;
    }
}
