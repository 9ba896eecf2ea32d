using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Keeps the program from running away from the device: what a frame has written for it or given back is free to be written
/// over <see cref="Frames"/> frames later.
/// </summary>
static class FramePace
{
    public const int Frames = 3;
    static readonly nint[] fences = new nint[Frames];

    /// <summary>The place of the current frame among those that the device may be busy with, 0 to <see cref="Frames"/> - 1.</summary>
    public static int Place { get; private set; }

    /// <summary>Begins the next frame when the device is done with the one that had its place.</summary>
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
