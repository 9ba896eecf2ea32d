using Engine.Events;
using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// The window and its OpenGL 4.5 core context, current on the thread that made it. An offscreen one needs no display and
/// is drawn to in the same way.
/// </summary>
public sealed unsafe class Window : IDisposable
{
#if DEBUG
    const int ContextFlags = (int)SDL_GLContextFlag.SDL_GL_CONTEXT_DEBUG_FLAG;
#else
    const int ContextFlags = 0;
#endif

    /// <summary>The passes of a picture halve its size several times, which takes some pixels to start from.</summary>
    const int LeastWidth = 320;
    const int LeastHeight = 180;

    readonly SDL_GLContextState* context;
    readonly PresentingThread? presenting;
    readonly int leastWidth;
    readonly int leastHeight;

    /// <summary>What the context draws to unless it is told otherwise: not this window where another thread presents.</summary>
    SDL_Window* surface;

    public Window(string title, int width, int height, bool offscreen = false)
    {
        Sdl.StartVideo(offscreen);
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 4));
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 5));
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, (int)SDL_GLProfile.SDL_GL_CONTEXT_PROFILE_CORE));
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_FLAGS, ContextFlags));
        // What is presented was drawn into textures before, so the window itself needs no depth.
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
            throw new StartException($"No window for OpenGL can be opened ({SDL_GetError()}).");
        surface = Handle;
        context = SDL_GL_CreateContext(Handle);
        if (context == null)
        {
            string reason = SDL_GetError() ?? "";
            SDL_DestroyWindow(Handle);
            throw new StartException($"The graphics driver does not offer OpenGL 4.5 ({reason}).");
        }
        XConnection.Watch(Handle);
        Driver = GraphicsDriver.Read(GetProcAddress("glGetString"));
        if (Driver.IsSoftware)
            SoftwareDrawing.Prepare();
        (leastWidth, leastHeight) = (Math.Min(width, LeastWidth), Math.Min(height, LeastHeight));
        SDL_SetWindowMinimumSize(Handle, leastWidth, leastHeight);
        ReadSize();
        if (Driver.IsSoftware && XConnection.Exists)
            presenting = new(this);
    }

    internal SDL_Window* Handle { get; }

    public GraphicsDriver Driver { get; }

    /// <summary>The size of the drawing area in pixels. Desktops can make the window smaller: it then shows the upper left part.</summary>
    public int Width { get; private set; }
    public int Height { get; private set; }

    /// <summary>How much of the drawing area lies below the window's lower edge.</summary>
    public int HiddenHeight { get; private set; }

    /// <summary>Pixels for one unit of the desktop's own lengths, in which it gives sizes and mouse positions.</summary>
    internal float PixelDensity => SDL_GetWindowPixelDensity(Handle);

    /// <summary>True while the window is an icon, so that nothing drawn would be seen.</summary>
    public bool Minimized { get; private set; }

    public bool Focused => SDL_GetWindowFlags(Handle).HasFlag(SDL_WindowFlags.SDL_WINDOW_INPUT_FOCUS);

    /// <summary>The drawing area has another size; raised while events are polled.</summary>
    public event Action? Resized;

    /// <summary>The person or the system asks the program to end.</summary>
    public event Action? CloseRequested;

    /// <summary>The address of an OpenGL function, 0 when the driver lacks it: what Silk.NET's GL.GetApi asks for.</summary>
    public nint GetProcAddress(string name) => SDL_GL_GetProcAddress(name);

    /// <summary>Makes the context current on the calling thread.</summary>
    public void MakeCurrent() => Sdl.Check(SDL_GL_MakeCurrent(surface, context));

    /// <summary>Waits for this many screen refreshes at each present; 0 presents at once.</summary>
    public void SetSwapInterval(int refreshes) => SDL_GL_SetSwapInterval(refreshes);

    /// <summary>Pictures are shown by a thread with a context of its own, which has to wait until they have been drawn.</summary>
    public bool PresentsBeside => presenting is not null;

    /// <summary>Shows what is drawn to the default framebuffer by an action.</summary>
    public void Present(Action draw)
    {
        if (presenting is null)
        {
            draw();
            Swap();
        }
        else
            presenting.Show(draw);
    }

    /// <summary>Returns when the last picture is in the window, so that what it was drawn from is free.</summary>
    public void FinishPresent() => presenting?.Finish();

    /// <summary>
    /// Takes in what happened since the last call: once a frame, on the thread that made the window, and now and then while the program
    /// is paused.
    /// </summary>
    public void PollEvents(bool isPaused = false)
    {
        InputEvents.BeginFrame(wasSeen: !isPaused);
        SDL_Event e;
        while (SDL_PollEvent(&e))
            HandleEvent(e);
    }

    /// <summary>Sleeps until something happens to the window, or until the time is over.</summary>
    public void WaitForEvent(int milliseconds) => SDL_WaitEventTimeout(null, milliseconds);

    internal void Swap() => Sdl.Check(SDL_GL_SwapWindow(Handle));

    /// <summary>Gives the context another default framebuffer.</summary>
    internal void DrawTo(SDL_Window* surface)
    {
        this.surface = surface;
        MakeCurrent();
    }

    internal void SetSize(int width, int height, bool fullScreen)
    {
        // No graphics device has to draw larger pictures.
        const int Most = 16384;
        (width, height) = (Math.Min(width, Most), Math.Min(height, Most));
        if (fullScreen)
        {
            SDL_DisplayID display = SDL_GetDisplayForWindow(Handle);
            SDL_DisplayMode* desktop = SDL_GetDesktopDisplayMode(display);
            SDL_DisplayMode mode;
            bool other =
                SDL_GetClosestFullscreenDisplayMode(display, width, height, 0f, true, &mode)
                && (desktop == null || mode.w != desktop->w || mode.h != desktop->h);
            // At the desktop's own size the window just covers it, so that changing to another program stays quick.
            Sdl.Check(SDL_SetWindowFullscreenMode(Handle, other ? &mode : null));
        }
        Sdl.Check(SDL_SetWindowFullscreen(Handle, fullScreen));
        if (fullScreen)
            return;
        // A maximised one would stay as it is. Whether it is one is known only after it has left full-screen mode.
        SDL_SyncWindow(Handle);
        if (SDL_GetWindowFlags(Handle).HasFlag(SDL_WindowFlags.SDL_WINDOW_MAXIMIZED))
            Sdl.Check(SDL_RestoreWindow(Handle));
        Sdl.Check(SDL_SetWindowSize(Handle, (int)(width / PixelDensity), (int)(height / PixelDensity)));
    }

    public void Dispose()
    {
        Screen.Detach(this);
        presenting?.Dispose();
        SDL_GL_DestroyContext(context);
        SDL_DestroyWindow(Handle);
    }

    void HandleEvent(in SDL_Event e)
    {
        switch (e.Type)
        {
            case SDL_EventType.SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
                int former = Height;
                ReadSize();
                // The upper left corner stays in its place, and so does the mouse.
                InputEvents.MouseMove(InputEvents.MousePosition + new Vector2(0f, Height - former), default);
                Listeners.Call(Resized);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST:
                InputEvents.Interrupt();
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_MINIMIZED:
                Minimized = true;
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_RESTORED:
            case SDL_EventType.SDL_EVENT_WINDOW_MAXIMIZED:
                Minimized = false;
                break;
            // Closing the last window ends in a quit event too, as the signals that end a program do.
            case SDL_EventType.SDL_EVENT_QUIT:
                Listeners.Call(CloseRequested);
                break;
            default:
                SdlInput.Handle(e, this);
                break;
        }
    }

    void ReadSize()
    {
        int width,
            height;
        Sdl.Check(SDL_GetWindowSizeInPixels(Handle, &width, &height));
        (Width, Height) = (Math.Max(width, leastWidth), Math.Max(height, leastHeight));
        HiddenHeight = Height - height;
    }
}
