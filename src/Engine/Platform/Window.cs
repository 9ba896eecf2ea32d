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

    readonly SDL_Window* window;
    readonly SDL_GLContextState* context;

    public Window(string title, int width, int height, bool offscreen = false)
    {
        Sdl.StartVideo(offscreen);
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 4));
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 5));
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, (int)SDL_GLProfile.SDL_GL_CONTEXT_PROFILE_CORE));
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_FLAGS, ContextFlags));
        // What is presented was drawn into textures before, so the window itself needs no depth.
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_DEPTH_SIZE, 0));

        window = SDL_CreateWindow(
            title,
            width,
            height,
            SDL_WindowFlags.SDL_WINDOW_OPENGL
                | SDL_WindowFlags.SDL_WINDOW_RESIZABLE
                | SDL_WindowFlags.SDL_WINDOW_HIGH_PIXEL_DENSITY
        );
        if (window == null)
            throw new StartException($"No window for OpenGL can be opened ({SDL_GetError()}).");
        context = SDL_GL_CreateContext(window);
        if (context == null)
        {
            string reason = SDL_GetError() ?? "";
            SDL_DestroyWindow(window);
            throw new StartException($"The graphics driver does not offer OpenGL 4.5 ({reason}).");
        }
        ReadSize();
    }

    /// <summary>The size of the drawing area in pixels.</summary>
    public int Width { get; private set; }
    public int Height { get; private set; }

    /// <summary>The drawing area has another size; raised while events are polled.</summary>
    public event Action? Resized;

    /// <summary>The user asked to close the window.</summary>
    public event Action? CloseRequested;

    /// <summary>The address of an OpenGL function, 0 when the driver lacks it: what Silk.NET's GL.GetApi asks for.</summary>
    public nint GetProcAddress(string name) => SDL_GL_GetProcAddress(name);

    /// <summary>Makes the context current on the calling thread.</summary>
    public void MakeCurrent() => Sdl.Check(SDL_GL_MakeCurrent(window, context));

    /// <summary>Waits for this many screen refreshes at each present; 0 presents at once.</summary>
    public void SetSwapInterval(int refreshes) => SDL_GL_SetSwapInterval(refreshes);

    /// <summary>Shows what was drawn to the default framebuffer.</summary>
    public void Present() => Sdl.Check(SDL_GL_SwapWindow(window));

    public void PollEvents()
    {
        SDL_Event e;
        while (SDL_PollEvent(&e))
        {
            switch (e.Type)
            {
                case SDL_EventType.SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
                    ReadSize();
                    Resized?.Invoke();
                    break;
                case SDL_EventType.SDL_EVENT_QUIT:
                    CloseRequested?.Invoke();
                    break;
            }
        }
    }

    public void Dispose()
    {
        SDL_GL_DestroyContext(context);
        SDL_DestroyWindow(window);
    }

    void ReadSize()
    {
        int width,
            height;
        Sdl.Check(SDL_GetWindowSizeInPixels(window, &width, &height));
        (Width, Height) = (width, height);
    }
}
