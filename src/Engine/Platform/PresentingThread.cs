using SDL;

namespace Engine.Platform;

/// <summary>
/// Shows a window's pictures while the main thread goes on with the next one. That pays where the processor draws: it has to be done with
/// a picture before that can be shown.
/// </summary>
sealed unsafe class PresentingThread : IDisposable
{
    readonly Window window;
    readonly SDL_Window* spare;
    readonly SharedContext context;
    readonly Thread thread;
    readonly SemaphoreSlim wanted = new(0);
    readonly ManualResetEventSlim shown = new(true);

    /// <summary>Null ends the thread.</summary>
    Action? draw;

    public PresentingThread(Window window)
    {
        this.window = window;
        context = new(window);
        // Two threads must not have the same window.
        spare = context.Surface;
        context.Surface = window.Handle;
        window.DrawTo(spare);
        thread = new(Work) { Name = "Presenting", IsBackground = true };
        thread.Start();
    }

    /// <summary>Shows what this draws to the default framebuffer, on the thread and with its context.</summary>
    public void Show(Action? draw)
    {
        Finish();
        XConnection.Check();
        this.draw = draw;
        shown.Reset();
        wanted.Release();
    }

    /// <summary>Returns when the last picture is in the window, or will never be.</summary>
    public void Finish()
    {
        if (!XConnection.IsLost)
            shown.Wait();
    }

    public void Dispose()
    {
        Show(null);
        thread.Join();
        window.DrawTo(window.Handle);
        context.Dispose();
    }

    void Work()
    {
        context.MakeCurrent();
        for (wanted.Wait(); draw is not null; wanted.Wait())
        {
            draw();
            window.Swap();
            shown.Set();
        }
        context.Release();
        shown.Set();
    }
}
