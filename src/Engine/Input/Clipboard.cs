using Engine.Platform;
using static SDL.SDL3;

namespace Engine;

/// <summary>What the person has copied, here or in another program.</summary>
[ScriptApi]
public static class Clipboard
{
    /// <summary>Empty when there is nothing, or no text.</summary>
    public static string text
    {
        get => SDL_HasClipboardText() ? SDL_GetClipboardText() ?? "" : "";
        set => Sdl.Check(SDL_SetClipboardText(value));
    }
}
