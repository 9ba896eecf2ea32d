using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Limits how far the CPU can be ahead of the GPU. Memory that a frame has written or released can be reused <see cref="Frames"/>
/// frames later.
/// </summary>
static class FramePace
{
    public const int Frames = 3;
    static readonly nint[] fences = new nint[Frames];

    /// <summary>
    /// Gets the index of the current frame's fence, from 0 to <see cref="Frames"/> - 1. Data that is reused cyclically has the
    /// same index.
    /// </summary>
    public static int Place { get; private set; }

    /// <summary>Ends the frame. Waits until the GPU has finished the frame that used the next index before.</summary>
    public static void EndFrame()
    {
        DrawBatch.Submit();
        GL gl = Device.Gl;
        fences[Place] = gl.FenceSync(SyncCondition.SyncGpuCommandsComplete, SyncBehaviorFlags.None);
        Place = (Place + 1) % Frames;
        if (fences[Place] == 0)
            return;
        while (gl.ClientWaitSync(fences[Place], SyncObjectMask.Bit, 1_000_000_000) == GLEnum.TimeoutExpired) { }
        gl.DeleteSync(fences[Place]);
        fences[Place] = 0;
    }
}
