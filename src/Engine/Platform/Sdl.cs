using System.Runtime.CompilerServices;
using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>Initializes the video subsystem of SDL and converts SDL errors to exceptions that name the failed call.</summary>
static class Sdl
{
    static readonly Lock startLock = new();
    static bool isStarted;

    /// <summary>
    /// Initializes the video subsystem. The video driver is selected in the first call and does not change until the program
    /// ends.
    /// </summary>
    public static void StartVideo(bool offscreen)
    {
        lock (startLock)
        {
            if (isStarted)
                return;
            if (offscreen)
                // Override the driver that the user may have selected for all programs with an environment variable.
                SDL_SetHintWithPriority(SDL_HINT_VIDEO_DRIVER, "offscreen", SDL_HintPriority.SDL_HINT_OVERRIDE);
            // InputEvents creates mouse events from touches and touches from the mouse, so SDL must not.
            SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
            if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO))
                throw new StartException($"Cannot open a display: {SDL_GetError()}. Use --offscreen to run without a display.");
            InputEvents.HasTouchScreen = SdlInput.FindTouchScreen();
            isStarted = true;
        }
    }

    public static void Check(SDLBool result, [CallerArgumentExpression(nameof(result))] string call = "")
    {
        if (!result)
            throw new InvalidOperationException($"{call}: {SDL_GetError()}");
    }
}
