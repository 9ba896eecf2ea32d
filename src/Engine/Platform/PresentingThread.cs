using SDL;

namespace Engine.Platform;

/// <summary>
/// A thread that shows the finished frames of a window while the main thread works on the next frame. This improves the speed of
/// software rendering, where a frame cannot be shown until the CPU has drawn it.
/// </summary>
sealed unsafe class PresentingThread : IDisposable
{
    readonly Window window;
    readonly SDL_Window* hiddenWindow;
    readonly SharedContext context;
    readonly Thread thread;
    readonly SemaphoreSlim frameReady = new(0);
    readonly ManualResetEventSlim framePresented = new(true);

    /// <summary>The callback that draws the frame to the window. Null stops the thread.</summary>
    Action? draw;

    public PresentingThread(Window window)
    {
        this.window = window;
        context = new(window);
        // Two threads must not use the same window at the same time.
        hiddenWindow = context.Surface;
        context.Surface = window.Handle;
        window.SetSurface(hiddenWindow);
        thread = new(Run) { Name = "Presenting", IsBackground = true };
        thread.Start();
    }

    /// <summary>
    /// Runs the callback on the thread to draw a frame to the default framebuffer, and shows the frame. Null stops the thread.
    /// </summary>
    public void Present(Action? draw)
    {
        WaitUntilPresented();
        XConnection.Check();
        this.draw = draw;
        framePresented.Reset();
        frameReady.Release();
    }

    /// <summary>
    /// Blocks until the previous frame is shown. Returns immediately if the connection to the X server is lost.
    /// </summary>
    public void WaitUntilPresented()
    {
        if (!XConnection.IsLost)
            framePresented.Wait();
    }

    public void Dispose()
    {
        Present(null);
        thread.Join();
        window.SetSurface(window.Handle);
        context.Dispose();
    }

    void Run()
    {
        context.MakeCurrent();
        for (frameReady.Wait(); draw is not null; frameReady.Wait())
        {
            draw();
            window.SwapBuffers();
            framePresented.Set();
        }
        context.Release();
        framePresented.Set();
    }
}
