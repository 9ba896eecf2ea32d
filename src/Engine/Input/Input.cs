using Engine.Platform;

namespace Engine;

/// <summary>
/// The touch, mouse and keyboard input of this frame. Positions are in screen pixels from the bottom left, as for cameras and the
/// UI.
/// </summary>
[ScriptApi]
public static class Input
{
    /// <summary>The change of an axis per pixel of mouse movement or per notch of the mouse wheel.</summary>
    const float MouseSensitivity = 0.1f;

    /// <summary>Gets the touches of this frame as a new array.</summary>
    public static Touch[] touches
    {
        get
        {
            var touches = new Touch[touchCount];
            for (int i = 0; i < touches.Length; i++)
                touches[i] = GetTouch(i);
            return touches;
        }
    }

    public static int touchCount => InputEvents.Fingers.Count;

    public static Touch GetTouch(int index) => InputEvents.Fingers[index];

    /// <summary>Gets whether the computer has a touch screen. Without a touch screen, the mouse creates the touches.</summary>
    public static bool touchSupported => InputEvents.HasTouchScreen;

    public static bool mousePresent => SDL.SDL3.SDL_HasMouse();

    public static Vector3 mousePosition => InputEvents.MousePosition;

    /// <summary>Gets the rotation of the mouse wheel in this frame, in notches.</summary>
    public static Vector2 mouseScrollDelta => InputEvents.WheelMovement;

    /// <summary>Returns whether a mouse button is held. Button 0 is the left button, 1 the right one and 2 the wheel.</summary>
    public static bool GetMouseButton(int button) => InputEvents.MouseButtons.IsHeld(button);

    public static bool GetMouseButtonDown(int button) => InputEvents.MouseButtons.WasPressed(button);

    public static bool GetMouseButtonUp(int button) => InputEvents.MouseButtons.WasReleased(button);

    /// <summary>
    /// Returns whether a key is held. While the player types into a text field, the keys for typing do not count as held. A key
    /// press that the UI has used, such as the Return that ends the typing, does not count until the key is pressed again.
    /// </summary>
    public static bool GetKey(KeyCode key) => IsAvailableToGame(key) && InputEvents.Keys.IsHeld((int)key);

    public static bool GetKeyDown(KeyCode key) => IsAvailableToGame(key) && InputEvents.Keys.WasPressed((int)key);

    /// <summary>
    /// Returns whether a key was released in this frame. This includes keys that were pressed before the player started to type
    /// into a text field, but not keys whose press the UI has used.
    /// </summary>
    public static bool GetKeyUp(KeyCode key) => !InputEvents.UsedKeys.Contains(key) && InputEvents.Keys.WasReleased((int)key);

    /// <summary>Gets the keystrokes of this frame in their order.</summary>
    public static IReadOnlyList<Keystroke> keystrokes => InputEvents.Keystrokes;

    public static float GetAxis(string name) =>
        name switch
        {
            "Horizontal" => GetKeyAxis(KeyCode.D, KeyCode.RightArrow) - GetKeyAxis(KeyCode.A, KeyCode.LeftArrow),
            "Vertical" => GetKeyAxis(KeyCode.W, KeyCode.UpArrow) - GetKeyAxis(KeyCode.S, KeyCode.DownArrow),
            "Mouse X" => InputEvents.MouseMovement.x * MouseSensitivity,
            "Mouse Y" => InputEvents.MouseMovement.y * MouseSensitivity,
            "Mouse ScrollWheel" => InputEvents.WheelMovement.y * MouseSensitivity,
            _ => throw new ArgumentException(
                $"There is no axis \"{name}\", only Horizontal, Vertical, Mouse X, Mouse Y and Mouse ScrollWheel."
            ),
        };

    static bool IsAvailableToGame(KeyCode key) => !TextInput.CapturesKey(key) && !InputEvents.UsedKeys.Contains(key);

    static float GetKeyAxis(KeyCode letter, KeyCode arrow) => GetKey(letter) || GetKey(arrow) ? 1f : 0f;
}
