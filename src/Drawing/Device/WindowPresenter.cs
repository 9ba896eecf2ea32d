using Engine.Platform;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>Copies the screen texture to the window, on the thread that presents the window.</summary>
static class WindowPresenter
{
    static readonly Action copyToWindow = CopyToWindow;

    // Framebuffers cannot be shared between contexts. This one belongs to the context of the presenting thread.
    static uint framebuffer;
    static uint texture;
    static int width;
    static int height;
    static int hiddenHeight;

    /// <summary>
    /// A fence that signals to the presenting thread that the texture is complete, or 0 if the main thread presents.
    /// </summary>
    static nint completionFence;

    public static void Present(Window window, RenderTexture screen)
    {
        window.WaitUntilPresented();
        SetSource(window, screen);
        if (window.HasPresentingThread)
        {
            DrawBatch.Submit();
            completionFence = Device.Gl.FenceSync(SyncCondition.SyncGpuCommandsComplete, SyncBehaviorFlags.None);
            Device.Gl.Flush();
        }
        window.Present(copyToWindow);
    }

    public static void SetSource(Window window, RenderTexture screen)
    {
        (texture, width, height, hiddenHeight) = (screen.Use(), screen.width, screen.height, window.HiddenHeight);
        StateCache.EnableAllWrites();
    }

    /// <summary>Copies the texture. Its bytes are already sRGB-encoded, so they are copied without conversion.</summary>
    public static void CopyToWindow()
    {
        GL gl = Device.Gl;
        if (completionFence != 0)
        {
            while (gl.ClientWaitSync(completionFence, SyncObjectMask.Bit, 1_000_000_000) == GLEnum.TimeoutExpired) { }
            gl.DeleteSync(completionFence);
        }
        if (framebuffer == 0)
            framebuffer = gl.CreateFramebuffer();
        gl.NamedFramebufferTexture(framebuffer, FramebufferAttachment.ColorAttachment0, texture, 0);
        gl.Disable(EnableCap.FramebufferSrgb);
        gl.BlitNamedFramebuffer(
            framebuffer,
            0,
            0,
            0,
            width,
            height,
            0,
            -hiddenHeight,
            width,
            height - hiddenHeight,
            ClearBufferMask.ColorBufferBit,
            BlitFramebufferFilter.Nearest
        );
        gl.Enable(EnableCap.FramebufferSrgb);
    }
}
