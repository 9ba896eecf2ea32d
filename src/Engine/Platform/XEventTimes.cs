using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// SDL gives what the X server reports the time at which it hears of it, which is once a frame. This sets the mouse's buttons right, so
/// that clicks are as far apart as they were.
/// </summary>
static unsafe class XEventTimes
{
    // Their numbers are the same in the reports of devices, which come as generic ones.
    const int ButtonPress = 4;
    const int Motion = 6;
    const int Generic = 35;

    /// <summary>By how many milliseconds the clock here is ahead of the server's: as many as the least late event so far came late.</summary>
    static int ahead = int.MaxValue;

    /// <summary>For how many milliseconds the event that SDL looks at has waited.</summary>
    static int waited;

    public static void Watch()
    {
        SDL_SetX11EventHook(&Look, 0);
        SDL_AddEventWatch(&Correct, 0);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static SDLBool Look(nint userdata, nint report)
    {
        // Both as Xlib lays them out: the kind and the time stand in the report itself, or the kind there and the time in its data.
        bool isGeneric = *(int*)report == Generic;
        int kind = isGeneric ? *((int*)report + 9) : *(int*)report;
        if (kind is < ButtonPress or > Motion)
            return true;
        nint time = isGeneric ? *(*((nint**)report + 6) + 5) : *((nint*)report + 7);
        int late = (int)Environment.TickCount64 - (int)time;
        ahead = Math.Min(ahead, late);
        waited = late - ahead;
        return true;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static SDLBool Correct(nint userdata, SDL_Event* e)
    {
        if (e->Type is SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP)
            e->button.timestamp -= (ulong)waited * SDL_NS_PER_MS;
        return true;
    }
}
