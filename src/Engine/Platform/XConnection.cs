using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Ambrix;
using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// Handles the loss of the connection to the X server, for example at the end of a desktop session. The graphics driver cannot
/// continue without the server, so the program notifies the components and then ends immediately.
/// </summary>
static unsafe partial class XConnection
{
    static bool hasEnded;
    static volatile bool isLost;
    static delegate* unmanaged[Cdecl]<nint, nint, int> previousErrorHandler;

    public static bool Exists => SDL_GetCurrentVideoDriver() == "x11";

    public static void InstallHandlers(SDL_Window* window)
    {
        if (!Exists)
            return;
        XSetIOErrorHandler(&OnConnectionLost);
        previousErrorHandler = XSetErrorHandler(&OnError);
        nint display = SDL_GetPointerProperty(SDL_GetWindowProperties(window), SDL_PROP_WINDOW_X11_DISPLAY_POINTER, 0);
        XSetIOErrorExitHandler(display, &OnExit, 0);
        XEventTimes.InstallHandlers();
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OnConnectionLost(nint display)
    {
        isLost = true;
        if (MainThread.IsCurrent)
            EndProgram();
        return 0;
    }

    // Called while the library still holds its lock. Release the lock: the main thread would otherwise wait for it forever.
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void OnExit(nint display, nint data) => XUnlockDisplay(display);

    // Requests that a lost server does not answer are reported as errors, which would end the program by default.
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OnError(nint display, nint error)
    {
        if (!isLost)
            return previousErrorHandler(display, error);
        if (MainThread.IsCurrent)
            EndProgram();
        return 0;
    }

    static void EndProgram()
    {
        // The callbacks for the end of the program may also use the connection and call this method again.
        if (hasEnded)
            return;
        hasEnded = true;
        const string Reason = "The client ends because it has lost the connection to the X server.";
        // Log the reason first, because the components close the log.
        XLog.Error(Reason);
        Console.Error.WriteLine(Reason);
        ComponentCallbacks.ApplicationQuit();
        // Exit without cleanup, because other threads may be using the graphics driver.
        _exit(1);
    }

    [LibraryImport("libX11.so.6")]
    private static partial nint XSetIOErrorHandler(delegate* unmanaged[Cdecl]<nint, int> handler);

    [LibraryImport("libX11.so.6")]
    private static partial delegate* unmanaged[Cdecl]<nint, nint, int> XSetErrorHandler(
        delegate* unmanaged[Cdecl]<nint, nint, int> handler
    );

    [LibraryImport("libX11.so.6")]
    private static partial void XSetIOErrorExitHandler(
        nint display,
        delegate* unmanaged[Cdecl]<nint, nint, void> handler,
        nint data
    );

    [LibraryImport("libX11.so.6")]
    private static partial void XUnlockDisplay(nint display);

    [LibraryImport("libc")]
    private static partial void _exit(int code);
}
