using Engine.Events;
using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// The window of the game and its OpenGL 4.5 core context, which is current on the thread that created the window. An offscreen
/// window needs no display, but is otherwise used in the same way.
/// </summary>
public sealed unsafe class Window : IDisposable
{
#if DEBUG
    const int ContextFlags = (int)SDL_GLContextFlag.SDL_GL_CONTEXT_DEBUG_FLAG;
#else
    const int ContextFlags = 0;
#endif

    /// <summary>
    /// The minimum size of the drawing area in pixels, unless the window is created with a smaller size. Several render passes
    /// halve the size of the frame, so it must not be too small.
    /// </summary>
    const int DefaultMinWidth = 320;
    const int DefaultMinHeight = 180;

    readonly SDL_GLContextState* context;
    readonly int minWidth;
    readonly int minHeight;

    /// <summary>Whether a frame was drawn to the default framebuffer and is not shown yet.</summary>
    bool hasHiddenFrame;

    public Window(string title, int width, int height, bool offscreen = false)
    {
        Sdl.StartVideo(offscreen);
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 4));
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 5));
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, (int)SDL_GLProfile.SDL_GL_CONTEXT_PROFILE_CORE));
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_FLAGS, ContextFlags));
        // Frames are drawn to textures before they are presented, so the window needs no depth buffer.
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_DEPTH_SIZE, 0));

        Handle = SDL_CreateWindow(
            title,
            width,
            height,
            SDL_WindowFlags.SDL_WINDOW_OPENGL
                | SDL_WindowFlags.SDL_WINDOW_RESIZABLE
                | SDL_WindowFlags.SDL_WINDOW_HIGH_PIXEL_DENSITY
        );
        if (Handle == null)
            throw new StartException($"Cannot open a window for OpenGL: {SDL_GetError()}.");
        context = SDL_GL_CreateContext(Handle);
        if (context == null)
        {
            string reason = SDL_GetError() ?? "";
            SDL_DestroyWindow(Handle);
            throw new StartException($"The graphics driver does not support OpenGL 4.5: {reason}.");
        }
        XConnection.InstallHandlers(Handle);
        Driver = GraphicsDriver.Read(GetProcAddress("glGetString"));
        if (Driver.IsSoftware)
            SoftwareRenderingMemory.ConfigureAllocator();
        (minWidth, minHeight) = (Math.Min(width, DefaultMinWidth), Math.Min(height, DefaultMinHeight));
        SDL_SetWindowMinimumSize(Handle, minWidth, minHeight);
        ReadSize();
    }

    internal SDL_Window* Handle { get; }

    public GraphicsDriver Driver { get; }

    /// <summary>
    /// Gets the width of the drawing area in pixels. Some desktops can make the window smaller than its minimum size; it then
    /// shows the top left part of the drawing area.
    /// </summary>
    public int Width { get; private set; }
    public int Height { get; private set; }

    /// <summary>Gets the height of the part of the drawing area that is below the window's bottom edge.</summary>
    public int HiddenHeight { get; private set; }

    /// <summary>
    /// Gets the number of pixels per unit of the desktop's coordinates, which are used for window sizes and mouse positions.
    /// </summary>
    internal float PixelDensity => SDL_GetWindowPixelDensity(Handle);

    /// <summary>Gets whether the window is minimized, so that drawing is unnecessary.</summary>
    public bool IsMinimized { get; private set; }

    public bool IsFocused => SDL_GetWindowFlags(Handle).HasFlag(SDL_WindowFlags.SDL_WINDOW_INPUT_FOCUS);

    /// <summary>Raised when the size of the drawing area has changed. This happens while events are polled.</summary>
    public event Action? Resized;

    /// <summary>Raised when the user or the system requests the program to end.</summary>
    public event Action? CloseRequested;

    /// <summary>
    /// Returns the address of an OpenGL function, or 0 if the driver does not support the function. This is the callback for
    /// Silk.NET's GL.GetApi.
    /// </summary>
    public nint GetProcAddress(string name) => SDL_GL_GetProcAddress(name);

    /// <summary>Makes the context current on the calling thread.</summary>
    public void MakeCurrent() => Sdl.Check(SDL_GL_MakeCurrent(Handle, context));

    /// <summary>Sets the number of display refreshes to wait for when presenting a frame. 0 does not wait.</summary>
    public void SetSwapInterval(int refreshes) => SDL_GL_SetSwapInterval(refreshes);

    /// <summary>
    /// Presents the frame in the default framebuffer. With software rendering, the frame only becomes visible at the next call
    /// of <see cref="ShowFrame"/>, because the main thread would otherwise wait until other threads have drawn the frame.
    /// </summary>
    public void Present()
    {
        hasHiddenFrame = true;
        if (!Driver.IsSoftware)
            ShowFrame();
    }

    /// <summary>Shows the presented frame if that has not happened yet. Call this before drawing and before waiting.</summary>
    public void ShowFrame()
    {
        if (hasHiddenFrame)
            Sdl.Check(SDL_GL_SwapWindow(Handle));
        hasHiddenFrame = false;
    }

    /// <summary>
    /// Processes the events since the last call. Call this once per frame on the thread that created the window, and regularly
    /// while the program is paused.
    /// </summary>
    public void PollEvents(bool isPaused = false)
    {
        InputEvents.BeginFrame(hasPreviousFrameRun: !isPaused);
        SDL_Event e;
        while (SDL_PollEvent(&e))
            HandleEvent(e);
    }

    /// <summary>Waits until there is a window event or the time has elapsed.</summary>
    public void WaitForEvent(int milliseconds) => SDL_WaitEventTimeout(null, milliseconds);

    internal void SetSize(int width, int height, bool fullScreen)
    {
        // Larger sizes are not supported by all GPUs.
        const int MaxSize = 16384;
        (width, height) = (Math.Min(width, MaxSize), Math.Min(height, MaxSize));
        if (fullScreen)
        {
            SDL_DisplayID display = SDL_GetDisplayForWindow(Handle);
            SDL_DisplayMode* desktop = SDL_GetDesktopDisplayMode(display);
            SDL_DisplayMode mode;
            bool isOtherMode =
                SDL_GetClosestFullscreenDisplayMode(display, width, height, 0f, true, &mode)
                && (desktop == null || mode.w != desktop->w || mode.h != desktop->h);
            // At the desktop's own resolution, use a borderless window: switching to another program is then faster.
            Sdl.Check(SDL_SetWindowFullscreenMode(Handle, isOtherMode ? &mode : null));
        }
        Sdl.Check(SDL_SetWindowFullscreen(Handle, fullScreen));
        if (fullScreen)
            return;
        // A maximized window would keep its size. The flag is only valid after the window has left full-screen mode.
        SDL_SyncWindow(Handle);
        if (SDL_GetWindowFlags(Handle).HasFlag(SDL_WindowFlags.SDL_WINDOW_MAXIMIZED))
            Sdl.Check(SDL_RestoreWindow(Handle));
        Sdl.Check(SDL_SetWindowSize(Handle, (int)(width / PixelDensity), (int)(height / PixelDensity)));
    }

    public void Dispose()
    {
        Screen.Detach(this);
        SDL_GL_DestroyContext(context);
        SDL_DestroyWindow(Handle);
    }

    void HandleEvent(in SDL_Event e)
    {
        switch (e.Type)
        {
            case SDL_EventType.SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
                int previousHeight = Height;
                ReadSize();
                // The top left corner of the window stays in its place, so its distance from the bottom changes.
                InputEvents.MouseMove(InputEvents.MousePosition + new Vector2(0f, Height - previousHeight), default);
                Listeners.Call(Resized);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST:
                InputEvents.ReleaseAll();
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_MINIMIZED:
                IsMinimized = true;
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_RESTORED:
            case SDL_EventType.SDL_EVENT_WINDOW_MAXIMIZED:
                IsMinimized = false;
                break;
            // SDL also sends a quit event when the last window is closed and for signals that end the program.
            case SDL_EventType.SDL_EVENT_QUIT:
                Listeners.Call(CloseRequested);
                break;
            default:
                SdlInput.HandleEvent(e, this);
                break;
        }
    }

    void ReadSize()
    {
        int width,
            height;
        Sdl.Check(SDL_GetWindowSizeInPixels(Handle, &width, &height));
        (Width, Height) = (Math.Max(width, minWidth), Math.Max(height, minHeight));
        HiddenHeight = Height - height;
    }
}
