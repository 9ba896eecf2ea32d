using Engine.Platform;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// The graphics device behind the window. One context, one in-order stream of commands, one thread: the main thread.
/// Everything is drawn into textures; what belongs on the display is the <see cref="Screen"/> texture, copied to the
/// window at each present.
/// </summary>
public static class Device
{
    static Window? window;

    /// <summary>The functions of the current context. Bindings and state go through <see cref="Bindings"/> and <see cref="StateCache"/>.</summary>
    internal static GL Gl { get; private set; } = null!;

    /// <summary>
    /// What the driver has not compiled yet is missing from pictures, or looks as before, instead of holding them up: for games. Tools and
    /// tests have complete pictures.
    /// </summary>
    public static bool DrawsNewThingsLater { get; set; }

    internal static GraphicsDriver Driver => window!.Driver;

    /// <summary>Counts presented frames.</summary>
    public static long FrameNumber { get; private set; }

    /// <summary>What cameras without a target texture draw to: as large as the window, sRGB, with depth and stencil.</summary>
    public static RenderTexture Screen { get; private set; } = null!;

    /// <summary>Takes over the window's context. Everything else here comes after this call, which comes once.</summary>
    /// <param name="shaderFolder">Where compiled shaders are kept between runs; none compiles them in each.</param>
    public static void Start(Window target, string? shaderFolder = null)
    {
        window = target;
        Gl = GL.GetApi(target.GetProcAddress);
        DebugOutput.Start();
        DeviceLimits.Read();
        KeywordList.FoldsSwitches = DrawnObjects.AreUsed = Driver.IsSoftware;
        StateCache.Reset();
        ProgramCache.Use(shaderFolder);
        // There each program takes megabytes, and is loaded within milliseconds when it is first drawn with.
        ShaderVariants.Use(Driver.IsSoftware ? null : shaderFolder);
        Gl.PixelStore(PixelStoreParameter.UnpackAlignment, 1);
        Gl.PixelStore(PixelStoreParameter.PackAlignment, 1);
        Globals.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
        FitScreen();
    }

    /// <summary>Ends what still runs beside the drawing.</summary>
    public static void End() => CompilerThreads.End();

    internal static SharedContext ShareContext() => new(window!);

    /// <summary>Shows the screen texture in the window and ends the frame: what it streamed can be written over later.</summary>
    public static void Present()
    {
        RenderTargets.Finish();
        WindowPicture.Present(window!, Screen);
        Screen.IsDrawn = false;
        EndFrame();
    }

    /// <summary>Ends the frame without showing anything: for work that runs long outside of frames.</summary>
    internal static void EndFrame()
    {
        FramePace.EndFrame();
        DrawBatch.EndFrame();
        StreamBuffer.EndFrame();
        MeshMemory.EndFrame();
        RenderTexturePool.EndFrame();
        GpuTimers.EndFrame();
        FrameStatistics.EndFrame();
        ProgramTrials.EndFrame();
        FrameNumber++;
    }

    /// <summary>
    /// Gives the screen the window's size. That comes right before a frame is drawn: until then the last picture is there
    /// for those who want to keep it.
    /// </summary>
    internal static void FitScreen()
    {
        int width = Math.Max(window!.Width, 1),
            height = Math.Max(window.Height, 1);
        if (Screen.Exists() && Screen.width == width && Screen.height == height)
            return;
        RenderTexture old = Screen;
        Screen = new(width, height, 24, GraphicsFormat.R8G8B8A8_SRGB) { name = "Screen", Awaited = window.FinishPresent };
        Screen.Clear(Color.black);
        Object.Destroy(old);
    }
}
