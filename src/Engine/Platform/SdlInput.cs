using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Engine.Platform;

/// <summary>
/// Converts the touch, mouse and keyboard events of SDL to input events of the engine. Positions are in screen pixels from the
/// bottom left.
/// </summary>
static unsafe class SdlInput
{
    public static bool FindTouchScreen()
    {
        using var devices = SDL_GetTouchDevices();
        for (int i = 0; i < (devices?.Count ?? 0); i++)
        {
            if (!IsTouchPad(devices![i]))
                return true;
        }
        return false;
    }

    public static void HandleEvent(in SDL_Event e, Window window)
    {
        switch (e.Type)
        {
            case SDL_EventType.SDL_EVENT_FINGER_DOWN when !IsTouchPad(e.tfinger.touchID):
                InputEvents.HasTouchScreen = true;
                InputEvents.FingerDown((long)e.tfinger.fingerID, GetFingerPosition(e.tfinger, window));
                break;
            case SDL_EventType.SDL_EVENT_FINGER_MOTION:
                InputEvents.FingerMove((long)e.tfinger.fingerID, GetFingerPosition(e.tfinger, window));
                break;
            case SDL_EventType.SDL_EVENT_FINGER_UP:
            case SDL_EventType.SDL_EVENT_FINGER_CANCELED:
                InputEvents.FingerUp((long)e.tfinger.fingerID, e.Type == SDL_EventType.SDL_EVENT_FINGER_CANCELED);
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_MOTION:
                float density = window.PixelDensity;
                InputEvents.MouseMove(
                    // For a locked pointer, SDL reports the position that it would have without the lock.
                    Cursor.locked
                        ? InputEvents.MousePosition
                        : GetMousePosition(e.motion.x, e.motion.y, window),
                    new(e.motion.xrel * density, -e.motion.yrel * density)
                );
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_MOUSE_LEAVE when !Cursor.locked:
                InputEvents.MouseMove(GetPositionOutside(InputEvents.MousePosition, window), default);
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN:
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP:
                UpdateMousePosition(e.button.x, e.button.y, window);
                InputEvents.MouseButton(GetButtonIndex(e.button.Button), e.button.down, GetSecondsSince(e.button.timestamp));
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_WHEEL:
                UpdateMousePosition(e.wheel.mouse_x, e.wheel.mouse_y, window);
                InputEvents.MouseWheel(new(e.wheel.x, e.wheel.y));
                break;
            case SDL_EventType.SDL_EVENT_KEY_DOWN:
            case SDL_EventType.SDL_EVENT_KEY_UP:
                InputEvents.Key(SdlKeys.GetKeyCode(e.key), e.key.down);
                break;
            case SDL_EventType.SDL_EVENT_TEXT_INPUT:
                InputEvents.Text(Marshal.PtrToStringUTF8((nint)e.text.text) ?? "");
                break;
            case SDL_EventType.SDL_EVENT_TEXT_EDITING:
                InputEvents.Compose(Marshal.PtrToStringUTF8((nint)e.edit.text) ?? "");
                break;
        }
    }

    static double GetSecondsSince(ulong timestamp) => (SDL_GetTicksNS() - timestamp) / (double)SDL_NS_PER_SECOND;

    /// <summary>Moves the mouse pointer to a position in the window.</summary>
    public static void WarpMouse(Vector2 position, Window window)
    {
        float density = window.PixelDensity;
        SDL_WarpMouseInWindow(window.Handle, position.x / density, (window.Height - 1 - position.y) / density);
    }

    /// <summary>Returns whether the device is a touch pad. A touch pad moves the mouse instead of touching the screen.</summary>
    static bool IsTouchPad(SDL_TouchID device) =>
        SDL_GetTouchDeviceType(device)
            is SDL_TouchDeviceType.SDL_TOUCH_DEVICE_INDIRECT_ABSOLUTE
                or SDL_TouchDeviceType.SDL_TOUCH_DEVICE_INDIRECT_RELATIVE;

    static Vector2 GetFingerPosition(in SDL_TouchFingerEvent finger, Window window) =>
        ToScreenPosition(finger.x * window.Width, finger.y * window.Height, window);

    /// <summary>
    /// Updates the mouse position before a button or wheel event, because a finger may have changed the position since the last
    /// mouse movement.
    /// </summary>
    static void UpdateMousePosition(float x, float y, Window window)
    {
        if (!Cursor.locked)
            InputEvents.MouseMove(GetMousePosition(x, y, window), default);
    }

    static Vector2 GetMousePosition(float x, float y, Window window) =>
        ToScreenPosition(x * window.PixelDensity, y * window.PixelDensity, window);

    /// <summary>
    /// Returns a position just outside the window edge that is nearest to the given one. SDL does not report where the mouse is
    /// after it has left the window, and the last position would still point to an object in the window.
    /// </summary>
    static Vector2 GetPositionOutside(Vector2 position, Window window)
    {
        var (x, y) = (position.x, position.y);
        float nearest = MathF.Min(MathF.Min(x, window.Width - x), MathF.Min(y, window.Height - y));
        return nearest < 0f ? position // The position is already outside because of a drag.
            : nearest == x ? new(-1f, y)
            : nearest == y ? new(x, -1f)
            : nearest == window.Width - x ? new(window.Width, y)
            : new(x, window.Height);
    }

    static Vector2 ToScreenPosition(float x, float y, Window window) => new(x, window.Height - 1 - y);

    static int GetButtonIndex(SDLButton button) =>
        button switch
        {
            SDLButton.SDL_BUTTON_RIGHT => 1,
            SDLButton.SDL_BUTTON_MIDDLE => 2,
            _ => (int)button - 1,
        };
}
