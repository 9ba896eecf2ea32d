using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// At the end of a session the X server goes, and its library then ends the program on the spot: the graphics driver could not go on.
/// The components hear of the end before that.
/// </summary>
static unsafe partial class XConnection
{
    static bool hasEnded;

    public static void Watch()
    {
        if (SDL_GetCurrentVideoDriver() != "x11")
            return;
        XSetIOErrorHandler(&End);
        XEventTimes.Watch();
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int End(nint display)
    {
        if (MainThread.IsCurrent && !hasEnded)
        {
            hasEnded = true;
            Components.ApplicationQuit();
        }
        return 0;
    }

    [LibraryImport("libX11.so.6")]
    private static partial nint XSetIOErrorHandler(delegate* unmanaged[Cdecl]<nint, int> handler);
}
