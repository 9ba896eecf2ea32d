using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Ambrix;
using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// At the end of a session the X server goes, and the program ends on the spot: the graphics driver could not go on. The components hear
/// of the end before that.
/// </summary>
static unsafe partial class XConnection
{
    static bool hasEnded;
    static volatile bool isLost;
    static delegate* unmanaged[Cdecl]<nint, nint, int> complain;

    /// <summary>The server is gone. Threads may wait for its library's locks for ever from then on.</summary>
    public static bool IsLost => isLost;

    public static bool Exists => SDL_GetCurrentVideoDriver() == "x11";

    public static void Watch(SDL_Window* window)
    {
        if (!Exists)
            return;
        XSetIOErrorHandler(&Lose);
        complain = XSetErrorHandler(&Complain);
        nint display = SDL_GetPointerProperty(SDL_GetWindowProperties(window), SDL_PROP_WINDOW_X11_DISPLAY_POINTER, 0);
        XSetIOErrorExitHandler(display, &Leave, 0);
        XEventTimes.Watch();
    }

    /// <summary>Ends the program if another thread has found out that the server is gone.</summary>
    public static void Check()
    {
        if (isLost)
            End();
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Lose(nint display)
    {
        isLost = true;
        if (MainThread.IsCurrent)
            End();
        return 0;
    }

    // The library still holds its lock, for which the main thread would wait for ever.
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Leave(nint display, nint data) => XUnlockDisplay(display);

    // What a server that is gone does not answer is taken for an error, which would end the program.
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Complain(nint display, nint error)
    {
        if (!isLost)
            return complain(display, error);
        if (MainThread.IsCurrent)
            End();
        return 0;
    }

    static void End()
    {
        // Whoever hears of the end may ask the server for something, too.
        if (hasEnded)
            return;
        hasEnded = true;
        const string Reason = "The client ends because it has lost the connection to the X server.";
        // The components close the log.
        XLog.Error(Reason);
        Console.Error.WriteLine(Reason);
        Components.ApplicationQuit();
        // Other threads may be at work with the graphics driver, so nothing of it is taken down.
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
