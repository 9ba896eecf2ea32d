using System.Runtime.CompilerServices;
using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>Starts SDL's video part and turns its failures into exceptions that name the call.</summary>
static class Sdl
{
    static readonly Lock starting = new();
    static bool started;

    /// <summary>
    /// The video driver is chosen once in a run: a process that began without a display keeps drawing without one.
    /// </summary>
    public static void StartVideo(bool offscreen)
    {
        lock (starting)
        {
            if (started)
                return;
            if (offscreen)
                // Also where the person has chosen a driver for all programs by an environment variable.
                SDL_SetHintWithPriority(SDL_HINT_VIDEO_DRIVER, "offscreen", SDL_HintPriority.SDL_HINT_OVERRIDE);
            // Which finger drives the mouse, and when the mouse makes touches, is decided in InputEvents.
            SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
            if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO))
                throw new StartException($"No display can be opened ({SDL_GetError()}); --offscreen runs without one.");
            InputEvents.HasTouchScreen = SdlInput.FindTouchScreen();
            started = true;
        }
    }

    public static void Check(SDLBool result, [CallerArgumentExpression(nameof(result))] string call = "")
    {
        if (!result)
            throw new InvalidOperationException($"{call}: {SDL_GetError()}");
    }
}
