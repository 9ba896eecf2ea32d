using Engine.Platform;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>Copies the screen texture to the window, on the thread that presents the window.</summary>
static class WindowPicture
{
    static readonly Action copy = Copy;

    // Framebuffers cannot be shared between contexts. This one belongs to the context of the presenting thread.
    static uint source;
    static uint texture;
    static int width;
    static int height;
    static int hiddenHeight;

    /// <summary>
    /// A fence that signals to the presenting thread that the texture is complete, or 0 if the main thread presents.
    /// </summary>
    static nint drawn;

    public static void Present(Window window, RenderTexture screen)
    {
        window.FinishPresent();
        Choose(window, screen);
        if (window.PresentsBeside)
        {
            DrawBatch.Submit();
            drawn = Device.Gl.FenceSync(SyncCondition.SyncGpuCommandsComplete, SyncBehaviorFlags.None);
            Device.Gl.Flush();
        }
        window.Present(copy);
    }

    public static void Choose(Window window, RenderTexture screen)
    {
        (texture, width, height, hiddenHeight) = (screen.Use(), screen.width, screen.height, window.HiddenHeight);
        StateCache.AllowWrites();
    }

    /// <summary>Copies the texture. Its bytes are already sRGB-encoded, so they are copied without conversion.</summary>
    public static void Copy()
    {
        GL gl = Device.Gl;
        if (drawn != 0)
        {
            while (gl.ClientWaitSync(drawn, SyncObjectMask.Bit, 1_000_000_000) == GLEnum.TimeoutExpired) { }
            gl.DeleteSync(drawn);
        }
        if (source == 0)
            source = gl.CreateFramebuffer();
        gl.NamedFramebufferTexture(source, FramebufferAttachment.ColorAttachment0, texture, 0);
        gl.Disable(EnableCap.FramebufferSrgb);
        gl.BlitNamedFramebuffer(
            source,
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
