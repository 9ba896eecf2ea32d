using Engine.Platform;
using SDL;
using static SDL.SDL3;

namespace Engine;

/// <summary>
/// Controls typing into a text field. While typing is active, keystrokes contain the typed text, the input method shows its
/// window next to the text field, and the game ignores the keys.
/// </summary>
public static unsafe class TextInput
{
    internal static bool isOn { get; private set; }

    /// <summary>Gets the unfinished text of the input method. The text is empty if there is none.</summary>
    public static string composition => InputEvents.Composition;

    /// <summary>
    /// Starts typing or moves to another text field. The area of the text field is in screen pixels from the bottom left.
    /// </summary>
    public static void Begin(Rect area)
    {
        isOn = true;
        if (Screen.window is not { } window)
            return;
        float density = window.PixelDensity;
        SDL_Rect rect = new()
        {
            x = (int)(area.x / density),
            y = (int)((window.Height - area.y - area.height) / density),
            w = (int)(area.width / density),
            h = (int)(area.height / density),
        };
        SDL_SetTextInputArea(window.Handle, &rect, 0);
        SDL_StartTextInput(window.Handle);
    }

    public static void End()
    {
        isOn = false;
        InputEvents.Compose("");
        if (Screen.window is { } window)
            SDL_StopTextInput(window.Handle);
    }

    /// <summary>
    /// Returns whether the key is used for typing and must be ignored by the game. Modifier keys such as Shift and Control, and
    /// function keys, are never reserved for typing.
    /// </summary>
    internal static bool CapturesKey(KeyCode key) => isOn && key < KeyCode.F1;
}
