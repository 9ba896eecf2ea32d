using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// An additional OpenGL context for another thread. It shares textures, buffers and shader programs with the context of a window.
/// Create and dispose it on the window's thread.
/// </summary>
public sealed unsafe class SharedContext : IDisposable
{
    readonly SDL_Window* hiddenWindow;
    readonly SDL_GLContextState* context;

    public SharedContext(Window window)
    {
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1));
        // Some drivers do not allow two threads to use the same window, or a context without a window. So the context gets a
        // hidden one.
        hiddenWindow = SDL_CreateWindow("", 1, 1, SDL_WindowFlags.SDL_WINDOW_OPENGL | SDL_WindowFlags.SDL_WINDOW_HIDDEN);
        context = hiddenWindow == null ? null : SDL_GL_CreateContext(hiddenWindow);
        string reason = SDL_GetError() ?? "";
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 0));
        window.MakeCurrent();
        if (context != null)
            return;
        SDL_DestroyWindow(hiddenWindow);
        throw new InvalidOperationException($"The graphics driver cannot create a second OpenGL context: {reason}");
    }

    /// <summary>Makes the context current on the calling thread.</summary>
    public void MakeCurrent() => Sdl.Check(SDL_GL_MakeCurrent(hiddenWindow, context));

    /// <summary>Releases the context. Call this on the same thread before the thread ends.</summary>
    public void Release() => Sdl.Check(SDL_GL_MakeCurrent(hiddenWindow, null));

    public void Dispose()
    {
        SDL_GL_DestroyContext(context);
        SDL_DestroyWindow(hiddenWindow);
    }
}
