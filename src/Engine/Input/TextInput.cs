using Engine.Platform;
using SDL;
using static SDL.SDL3;

namespace Engine;

/// <summary>
/// Typing into a text field. While it is on, keystrokes carry the typed text, an input method shows its window beside the
/// field, and nobody else sees the keys.
/// </summary>
public static unsafe class TextInput
{
    internal static bool isOn { get; private set; }

    /// <summary>What the input method has composed so far and not handed over yet; empty without one.</summary>
    public static string composition => InputEvents.Composition;

    /// <summary>Starts typing, or moves it to another field; the area is in screen pixels from the bottom left.</summary>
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
    /// The key is a part of the typing, and no order to the game. Shift, Control and the like and the function keys are everybody's.
    /// </summary>
    internal static bool Takes(KeyCode key) => isOn && key < KeyCode.F1;
}
