using Engine.Platform;
using static SDL.SDL3;

namespace Engine;

[ScriptApi]
public static class Clipboard
{
    /// <summary>
    /// Gets or sets the text on the clipboard. The text is empty if the clipboard is empty or contains something else.
    /// </summary>
    public static string text
    {
        get => SDL_HasClipboardText() ? SDL_GetClipboardText() ?? "" : "";
        set => Sdl.Check(SDL_SetClipboardText(value));
    }
}
