using SDL;
using static SDL.SDL_Keycode;

namespace Engine.Platform;

/// <summary>SDL's key numbers as the engine's.</summary>
static class SdlKeys
{
    /// <summary>
    /// What the keys that are down were when they were pressed. The player may change to another layout before he lets one go, where it
    /// stands for another letter.
    /// </summary>
    static readonly Dictionary<SDL_Scancode, KeyCode> pressed = [];

    public static KeyCode Find(in SDL_KeyboardEvent e)
    {
        // Those that SDL does not know have only one place for all.
        if (e.scancode == SDL_Scancode.SDL_SCANCODE_UNKNOWN)
            return Translate(e.key);
        bool isNew = e.down && !e.repeat;
        KeyCode key = !isNew && pressed.TryGetValue(e.scancode, out KeyCode known) ? known : Translate(e.key);
        if (e.down)
            pressed[e.scancode] = key;
        else
            pressed.Remove(e.scancode);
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
