using Engine.Platform;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// The graphics device of the window: one OpenGL context, which is used on the main thread. Cameras render into textures;
/// <see cref="Present"/> copies the <see cref="Screen"/> texture to the window.
/// </summary>
public static class Device
{
    static Window? window;

    /// <summary>The framebuffer from which the screen texture is copied to the window.</summary>
    static uint screenFramebuffer;

    /// <summary>
    /// Gets the OpenGL functions of the current context. Bind objects through <see cref="Bindings"/> and set state through
    /// <see cref="StateCache"/>.
    /// </summary>
    internal static GL Gl { get; private set; } = null!;

    /// <summary>
    /// Gets or sets whether draws are skipped or simplified while the driver is still compiling shaders for them. Games enable
    /// this to avoid stalls; tools and tests need complete images.
    /// </summary>
    public static bool CompilesInBackground { get; set; }

    internal static GraphicsDriver Driver => window!.Driver;

    /// <summary>Gets the number of frames that have ended, including those that were not presented.</summary>
    public static long FrameNumber { get; private set; }

    /// <summary>
    /// Gets the render target of cameras without a target texture. It is sRGB, has depth and stencil, and is as large as the
    /// window.
    /// </summary>
    public static RenderTexture Screen { get; private set; } = null!;

    /// <summary>Initializes the device with the window's context. Must be called once, before any other member.</summary>
    /// <param name="shaderCacheDirectory">The directory of the shader cache, or null to compile the shaders at each
    /// start.</param>
    public static void Start(Window target, string? shaderCacheDirectory = null)
    {
        window = target;
        Gl = GL.GetApi(target.GetProcAddress);
        DebugOutput.Start();
        DeviceLimits.Read();
        KeywordList.FoldsSwitches = DrawnObjects.IsEnabled = Driver.IsSoftware;
        StateCache.Reset();
        ProgramCache.SetDirectory(shaderCacheDirectory);
        // With software rendering, each program needs megabytes of memory but loads within milliseconds on first use, so do not
        // load programs in advance.
        ShaderVariants.SetDirectory(Driver.IsSoftware ? null : shaderCacheDirectory);
        Gl.PixelStore(PixelStoreParameter.UnpackAlignment, 1);
        Gl.PixelStore(PixelStoreParameter.PackAlignment, 1);
        Globals.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
        ResizeScreen();
    }

    public static void End() => CompilerThreads.Stop();

    internal static SharedContext ShareContext() => new(window!);

    /// <summary>
    /// Copies the screen texture to the window, presents it and ends the frame. With software rendering, the window shows the
    /// frame at the next call of <see cref="BeginFrame"/>.
    /// </summary>
    public static void Present()
    {
        RenderTargets.Finish();
        CopyToWindow();
        window!.Present();
        Screen.WasDrawn = false;
        EndFrame();
    }

    /// <summary>
    /// Ends the frame without presenting it. Long operations outside of frames call this to release temporary memory.
    /// </summary>
    internal static void EndFrame()
    {
        FramePacing.EndFrame();
        DrawBatch.EndFrame();
        StreamBuffer.EndFrame();
        MeshMemory.EndFrame();
        RenderTexturePool.EndFrame();
        GpuTimers.EndFrame();
        FrameStatistics.EndFrame();
        ProgramLoadLog.EndFrame();
        FrameNumber++;
    }

    /// <summary>
    /// Shows the previous frame, if the window does not show it yet, and resizes the screen texture to the window. Call this
    /// directly before a frame is drawn, because the previous frame must remain available for screenshots until then.
    /// </summary>
    internal static void BeginFrame()
    {
        window!.ShowFrame();
        ResizeScreen();
    }

    static void ResizeScreen()
    {
        int width = Math.Max(window!.Width, 1),
            height = Math.Max(window.Height, 1);
        if (Screen.Exists() && Screen.width == width && Screen.height == height)
            return;
        RenderTexture previousScreen = Screen;
        Screen = new(width, height, 24, GraphicsFormat.R8G8B8A8_SRGB) { name = "Screen" };
        Screen.Clear(Color.black);
        Object.Destroy(previousScreen);
    }

    /// <summary>
    /// Copies the screen texture to the default framebuffer. Its bytes are already sRGB-encoded, so they are copied without
    /// conversion.
    /// </summary>
    internal static void CopyToWindow()
    {
        if (screenFramebuffer == 0)
            screenFramebuffer = Gl.CreateFramebuffer();
        Gl.NamedFramebufferTexture(screenFramebuffer, FramebufferAttachment.ColorAttachment0, Screen.Use(), 0);
        StateCache.EnableAllWrites();
        DrawBatch.Submit();
        Gl.Disable(EnableCap.FramebufferSrgb);
        Gl.BlitNamedFramebuffer(
            screenFramebuffer,
            0,
            0,
            0,
            Screen.width,
            Screen.height,
            0,
            -window!.HiddenHeight,
            Screen.width,
            Screen.height - window.HiddenHeight,
            ClearBufferMask.ColorBufferBit,
            BlitFramebufferFilter.Nearest
        );
        Gl.Enable(EnableCap.FramebufferSrgb);
    }
}
