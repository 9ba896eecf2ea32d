using SDL;

namespace Engine.Platform;

/// <summary>
/// A thread that shows the finished frames of a window while the main thread works on the next frame. This improves the speed of
/// software rendering, where a frame cannot be shown until the CPU has drawn it.
/// </summary>
sealed unsafe class PresentingThread : IDisposable
{
    readonly Window window;
    readonly SDL_Window* spare;
    readonly SharedContext context;
    readonly Thread thread;
    readonly SemaphoreSlim wanted = new(0);
    readonly ManualResetEventSlim shown = new(true);

    /// <summary>The callback that draws the frame to the window. Null stops the thread.</summary>
    Action? draw;

    public PresentingThread(Window window)
    {
        this.window = window;
        context = new(window);
        // Two threads must not use the same window at the same time.
        spare = context.Surface;
        context.Surface = window.Handle;
        window.DrawTo(spare);
        thread = new(Work) { Name = "Presenting", IsBackground = true };
        thread.Start();
    }

    /// <summary>
    /// Runs the callback on the thread to draw a frame to the default framebuffer, and shows the frame. Null stops the thread.
    /// </summary>
    public void Show(Action? draw)
    {
        Finish();
        XConnection.Check();
        this.draw = draw;
        shown.Reset();
        wanted.Release();
    }

    /// <summary>
    /// Blocks until the previous frame is shown. Returns immediately if the connection to the X server is lost.
    /// </summary>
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
