using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>Shows errors to the player in a system dialog when the game has not started or cannot continue.</summary>
public static unsafe class MessageBox
{
    /// <summary>Shows a message box and blocks until the player closes it. Does nothing without a display.</summary>
    public static void Show(string title, string text) =>
        SDL_ShowSimpleMessageBox(SDL_MessageBoxFlags.SDL_MESSAGEBOX_ERROR, title, text, null);
}
