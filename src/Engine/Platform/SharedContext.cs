using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// A further OpenGL context that has textures, buffers and programs in common with a window's, for a thread of its own. It is made and
/// disposed of on the window's thread.
/// </summary>
public sealed unsafe class SharedContext : IDisposable
{
    readonly SDL_Window* hidden;
    readonly SDL_GLContextState* context;

    /// <summary>What the context draws to unless it is told otherwise.</summary>
    internal SDL_Window* Surface { get; set; }

    public SharedContext(Window window)
    {
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1));
        // Not every driver lets threads share a window, or do without one.
        hidden = SDL_CreateWindow("", 1, 1, SDL_WindowFlags.SDL_WINDOW_OPENGL | SDL_WindowFlags.SDL_WINDOW_HIDDEN);
        context = hidden == null ? null : SDL_GL_CreateContext(hidden);
        string reason = SDL_GetError() ?? "";
        Sdl.Check(SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 0));
        window.MakeCurrent();
        Surface = hidden;
        if (context != null)
            return;
        SDL_DestroyWindow(hidden);
        throw new InvalidOperationException($"the graphics driver has no second context: {reason}");
    }

    /// <summary>Makes the context current on the calling thread.</summary>
    public void MakeCurrent() => Sdl.Check(SDL_GL_MakeCurrent(Surface, context));

    /// <summary>To be called before that thread ends.</summary>
    public void Release() => Sdl.Check(SDL_GL_MakeCurrent(Surface, null));

    public void Dispose()
    {
        SDL_GL_DestroyContext(context);
        SDL_DestroyWindow(hidden);
    }
}
