using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// Corrects the timestamps of mouse button events under X11. SDL sets them to the time when it processes the events, which
/// happens once per frame. The correction restores the true intervals between clicks.
/// </summary>
static unsafe class XEventTimes
{
    // The event types of the X server. Input devices report them inside generic events, with the same numbers.
    const int ButtonPress = 4;
    const int Motion = 6;
    const int Generic = 35;

    /// <summary>
    /// The smallest difference in milliseconds between the local clock and the timestamp of an event so far. It is the estimated
    /// offset between the two clocks.
    /// </summary>
    static int clockOffset = int.MaxValue;

    /// <summary>The delay in milliseconds with which SDL processes the current event.</summary>
    static int eventDelay;

    public static void InstallHandlers()
    {
        SDL_SetX11EventHook(&MeasureDelay, 0);
        SDL_AddEventWatch(&CorrectTimestamp, 0);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static SDLBool MeasureDelay(nint userdata, nint xEvent)
    {
        // The offsets match the event structures of Xlib. The type and time are in the event itself, or for generic events in the
        // event and its data.
        bool isGeneric = *(int*)xEvent == Generic;
        int type = isGeneric ? *((int*)xEvent + 9) : *(int*)xEvent;
        if (type is < ButtonPress or > Motion)
            return true;
        nint time = isGeneric ? *(*((nint**)xEvent + 6) + 5) : *((nint*)xEvent + 7);
        int difference = (int)Environment.TickCount64 - (int)time;
        clockOffset = Math.Min(clockOffset, difference);
        eventDelay = difference - clockOffset;
        return true;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static SDLBool CorrectTimestamp(nint userdata, SDL_Event* e)
    {
        if (e->Type is SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP)
            e->button.timestamp -= (ulong)eventDelay * SDL_NS_PER_MS;
        return true;
    }
}
