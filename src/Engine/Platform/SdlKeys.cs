using SDL;
using static SDL.SDL_Keycode;

namespace Engine.Platform;

/// <summary>Converts key codes of SDL to those of the engine.</summary>
static class SdlKeys
{
    /// <summary>
    /// The key codes of the pressed keys at the time when they were pressed. If the player changes the keyboard layout before
    /// releasing a key, its code would otherwise be different.
    /// </summary>
    static readonly Dictionary<SDL_Scancode, KeyCode> pressedKeyCodes = [];

    public static KeyCode GetKeyCode(in SDL_KeyboardEvent e)
    {
        // All keys that SDL does not know have the same scan code, so it cannot identify them.
        if (e.scancode == SDL_Scancode.SDL_SCANCODE_UNKNOWN)
            return Translate(e.key);
        bool isNew = e.down && !e.repeat;
        KeyCode key = !isNew && pressedKeyCodes.TryGetValue(e.scancode, out KeyCode pressedKey) ? pressedKey : Translate(e.key);
        if (e.down)
            pressedKeyCodes[e.scancode] = key;
        else
            pressedKeyCodes.Remove(e.scancode);
        return key;
    }

    static KeyCode Translate(SDL_Keycode key) =>
        key switch
        {
            // Turkish and Azerbaijani keyboards have a key for the dotless i.
            (SDL_Keycode)'ı' => KeyCode.I,
            < (SDL_Keycode)256 => (KeyCode)key,
            >= SDLK_F1 and <= SDLK_F12 => KeyCode.F1 + (int)(key - SDLK_F1),
            >= SDLK_KP_1 and <= SDLK_KP_9 => KeyCode.Keypad1 + (int)(key - SDLK_KP_1),
            SDLK_KP_0 => KeyCode.Keypad0,
            SDLK_KP_PERIOD => KeyCode.KeypadPeriod,
            SDLK_KP_DIVIDE => KeyCode.KeypadDivide,
            SDLK_KP_MULTIPLY => KeyCode.KeypadMultiply,
            SDLK_KP_MINUS => KeyCode.KeypadMinus,
            SDLK_KP_PLUS => KeyCode.KeypadPlus,
            SDLK_KP_ENTER => KeyCode.KeypadEnter,
            SDLK_KP_EQUALS => KeyCode.KeypadEquals,
            SDLK_UP => KeyCode.UpArrow,
            SDLK_DOWN => KeyCode.DownArrow,
            SDLK_RIGHT => KeyCode.RightArrow,
            SDLK_LEFT => KeyCode.LeftArrow,
            SDLK_INSERT => KeyCode.Insert,
            SDLK_HOME => KeyCode.Home,
            SDLK_END => KeyCode.End,
            SDLK_PAGEUP => KeyCode.PageUp,
            SDLK_PAGEDOWN => KeyCode.PageDown,
            SDLK_NUMLOCKCLEAR => KeyCode.Numlock,
            SDLK_CAPSLOCK => KeyCode.CapsLock,
            SDLK_SCROLLLOCK => KeyCode.ScrollLock,
            SDLK_PAUSE => KeyCode.Pause,
            SDLK_PRINTSCREEN => KeyCode.Print,
            SDLK_APPLICATION => KeyCode.Menu,
            SDLK_LSHIFT => KeyCode.LeftShift,
            SDLK_RSHIFT => KeyCode.RightShift,
            SDLK_LCTRL => KeyCode.LeftControl,
            SDLK_RCTRL => KeyCode.RightControl,
            SDLK_LALT => KeyCode.LeftAlt,
            SDLK_RALT => KeyCode.RightAlt,
            SDLK_LGUI => KeyCode.LeftSuper,
            SDLK_RGUI => KeyCode.RightSuper,
            _ => KeyCode.None,
        };
}
