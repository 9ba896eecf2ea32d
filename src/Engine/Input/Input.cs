using Engine.Platform;

namespace Engine;

/// <summary>
/// What the player's fingers, mouse and keys do in this frame. Positions are in screen pixels from the bottom left, the
/// same as those of cameras and the UI.
/// </summary>
[ScriptApi]
public static class Input
{
    /// <summary>How far an axis moves for one pixel of the mouse or one notch of its wheel.</summary>
    const float MouseSensitivity = 0.1f;

    /// <summary>The touches of this frame; a new array at each reading.</summary>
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

    /// <summary>There is a touch screen. Without one the mouse makes the touches.</summary>
    public static bool touchSupported => InputEvents.HasTouchScreen;

    public static bool mousePresent => SDL.SDL3.SDL_HasMouse();

    public static Vector3 mousePosition => InputEvents.MousePosition;

    /// <summary>Notches of the wheel in this frame.</summary>
    public static Vector2 mouseScrollDelta => InputEvents.WheelMovement;

    /// <summary>Button 0 is the left one, 1 the right one, 2 the wheel.</summary>
    public static bool GetMouseButton(int button) => InputEvents.MouseButtons.Held(button);

    public static bool GetMouseButtonDown(int button) => InputEvents.MouseButtons.WentDown(button);

    public static bool GetMouseButtonUp(int button) => InputEvents.MouseButtons.WentUp(button);

    /// <summary>
    /// While the player writes into a text field, the keys that he uses for it do not count as held. One that has been pressed for the
    /// UI, as the last one of the writing, does not count before it is pressed again.
    /// </summary>
    public static bool GetKey(KeyCode key) => IsForGame(key) && InputEvents.Keys.Held((int)key);

    public static bool GetKeyDown(KeyCode key) => IsForGame(key) && InputEvents.Keys.WentDown((int)key);

    /// <summary>One that was held before the player began to write still comes up.</summary>
    public static bool GetKeyUp(KeyCode key) => !InputEvents.TakenKeys.Contains(key) && InputEvents.Keys.WentUp((int)key);

    /// <summary>What was typed in this frame, in order.</summary>
    public static IReadOnlyList<Keystroke> keystrokes => InputEvents.Keystrokes;

    public static float GetAxis(string name) =>
        name switch
        {
            "Horizontal" => Direction(KeyCode.D, KeyCode.RightArrow) - Direction(KeyCode.A, KeyCode.LeftArrow),
            "Vertical" => Direction(KeyCode.W, KeyCode.UpArrow) - Direction(KeyCode.S, KeyCode.DownArrow),
            "Mouse X" => InputEvents.MouseMovement.x * MouseSensitivity,
            "Mouse Y" => InputEvents.MouseMovement.y * MouseSensitivity,
            "Mouse ScrollWheel" => InputEvents.WheelMovement.y * MouseSensitivity,
            _ => throw new ArgumentException(
                $"There is no axis \"{name}\", only Horizontal, Vertical, Mouse X, Mouse Y and Mouse ScrollWheel."
            ),
        };

    static bool IsForGame(KeyCode key) => !TextInput.Takes(key) && !InputEvents.TakenKeys.Contains(key);

    static float Direction(KeyCode letter, KeyCode arrow) => GetKey(letter) || GetKey(arrow) ? 1f : 0f;
}
