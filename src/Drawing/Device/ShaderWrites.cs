using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Inserts memory barriers after shader writes, because OpenGL does not order writes to images and storage buffers before later
/// commands. Each resource stores the number of the last shader run that wrote to it, and calls <see cref="AddBarrierAfter"/>
/// before the next use. A barrier covers all previous writes.
/// </summary>
static class ShaderWrites
{
    static long lastRun;
    static long lastCoveredRun;

    /// <summary>Returns a new number for a shader run that writes.</summary>
    public static long BeginRun() => ++lastRun;

    /// <summary>
    /// Must be called after each dispatch of a compute shader. With software rendering, a barrier waits for all queued draws, so
    /// it is inserted immediately, before the queue grows.
    /// </summary>
    public static void OnDispatch()
    {
        if (Device.Driver.IsSoftware)
            AddBarrierAfter(lastRun);
    }

    /// <summary>Inserts a memory barrier unless one has already followed the given shader run.</summary>
    public static void AddBarrierAfter(long run)
    {
        if (run <= lastCoveredRun)
            return;
        Device.Gl.MemoryBarrier(MemoryBarrierMask.AllBarrierBits);
        lastCoveredRun = lastRun;
    }
}
