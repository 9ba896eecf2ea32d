using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Limits how far the CPU can be ahead of the GPU. Memory that a frame has written or released can be reused
/// <see cref="FramesInFlight"/> frames later.
/// </summary>
static class FramePacing
{
    public const int FramesInFlight = 3;
    static readonly nint[] fences = new nint[FramesInFlight];

    /// <summary>
    /// Gets the index of the current frame's fence, from 0 to <see cref="FramesInFlight"/> - 1. Data that is reused cyclically
    /// has the same index.
    /// </summary>
    public static int FrameIndex { get; private set; }

    /// <summary>Ends the frame. Waits until the GPU no longer uses the data with the next frame index.</summary>
    public static void EndFrame()
    {
        DrawBatch.Submit();
        GL gl = Device.Gl;
        fences[FrameIndex] = gl.FenceSync(SyncCondition.SyncGpuCommandsComplete, SyncBehaviorFlags.None);
        FrameIndex = (FrameIndex + 1) % FramesInFlight;
        if (fences[FrameIndex] == 0)
            return;
        while (gl.ClientWaitSync(fences[FrameIndex], SyncObjectMask.Bit, 1_000_000_000) == GLEnum.TimeoutExpired) { }
        gl.DeleteSync(fences[FrameIndex]);
        fences[FrameIndex] = 0;
    }
}
