using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>Tells the person something that the game cannot show, because it has not started or cannot go on.</summary>
public static unsafe class MessageBox
{
    /// <summary>Waits until the person has read it. Without a display nothing happens.</summary>
    public static void Show(string title, string text) =>
        SDL_ShowSimpleMessageBox(SDL_MessageBoxFlags.SDL_MESSAGEBOX_ERROR, title, text, null);
}
