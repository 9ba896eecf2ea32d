namespace Engine.Platform;

/// <summary>
/// Receives input events from the window or from tests. Scripts and components read the result from <see cref="Input"/>.
/// Positions are in screen pixels from the bottom left.
/// </summary>
public static class InputEvents
{
    internal static readonly Fingers Fingers = new();
    internal static readonly Buttons MouseButtons = new(8);
    internal static readonly Buttons Keys = new(512);
    internal static readonly List<Keystroke> Keystrokes = [];

    /// <summary>
    /// The keys whose last press was used by the UI, for example for typing, and that the game therefore ignores.
    /// </summary>
    internal static readonly HashSet<KeyCode> TakenKeys = [];
    static readonly List<ButtonChange> buttonChanges = [];
    static readonly MouseFingers mouseFingers = new(Fingers);
    static long? leadingFinger;
    static bool isButtonUsed;
    static Vector2? nextMousePosition;

    /// <summary>
    /// Gets the position of the mouse, which is (-1, -1) until the mouse enters the window. In a frame in which a button is
    /// pressed or released, this is the position of that event, even if the mouse has moved on since.
    /// </summary>
    internal static Vector2 MousePosition { get; private set; } = new(-1f, -1f);

    internal static Vector2 MouseMovement { get; private set; }
    internal static Vector2 WheelMovement { get; private set; }
    internal static string Composition { get; private set; } = "";

    /// <summary>Gets or sets whether the computer has a touch screen. Without one, the mouse creates the touches.</summary>
    public static bool HasTouchScreen { get; set; }

    /// <summary>Gets the presses and releases of mouse buttons in this frame in their order. A button can have several.</summary>
    public static IReadOnlyList<ButtonChange> ButtonChanges => buttonChanges;

    /// <summary>Gets the current position of the mouse, regardless of button events.</summary>
    public static Vector2 LatestMousePosition => nextMousePosition ?? MousePosition;

    /// <summary>
    /// Clears the events of the previous frame. The events that are reported afterwards belong to the new frame.
    /// </summary>
    /// <param name="wasSeen">
    /// Whether the previous frame ran. This is false while the program is paused: presses and releases are then kept for the
    /// first frame after the pause, but movements are discarded.
    /// </param>
    public static void BeginFrame(bool wasSeen = true)
    {
        Keystrokes.Clear();
        MouseMovement = default;
        WheelMovement = default;
        if (!wasSeen)
            return;
        Fingers.BeginFrame();
        MouseButtons.BeginFrame();
        Keys.BeginFrame();
        mouseFingers.BeginFrame();
        buttonChanges.Clear();
        isButtonUsed = false;
        MousePosition = nextMousePosition ?? MousePosition;
        nextMousePosition = null;
    }

    /// <summary>Ends all presses, because the window has lost the focus and another window may receive the releases.</summary>
    public static void Interrupt()
    {
        Fingers.CancelAll();
        leadingFinger = null;
        for (int button = 0; button < MouseButtons.Count; button++)
            MouseButton(button, false, isCanceled: true);
    }

    /// <summary>Starts a touch. The first finger also controls the left mouse button until it lifts.</summary>
    public static void FingerDown(long finger, Vector2 position)
    {
        Fingers.Down(finger, position);
        if (leadingFinger is not null)
            return;
        leadingFinger = finger;
        MousePosition = position;
        MouseButtons.Set(0, true);
    }

    public static void FingerMove(long finger, Vector2 position)
    {
        Fingers.Move(finger, position);
        if (leadingFinger == finger)
            MoveMouse(position, position - MousePosition);
    }

    public static void FingerUp(long finger, bool canceled = false)
    {
        Fingers.Up(finger, canceled ? TouchPhase.Canceled : TouchPhase.Ended);
        if (leadingFinger != finger)
            return;
        leadingFinger = null;
        MouseButtons.Set(0, false);
    }

    /// <summary>
    /// Moves the mouse. The movement is a separate parameter, because a locked pointer moves without a change of its position.
    /// </summary>
    public static void MouseMove(Vector2 position, Vector2 movement)
    {
        MoveMouse(position, movement);
        mouseFingers.Move(position);
    }

    /// <param name="ago">The number of seconds since the event. At a low frame rate, events can be noticeably old.</param>
    public static void MouseButton(int button, bool down, double ago = 0.0, bool isCanceled = false)
    {
        if (MouseButtons.IsDown(button) != down)
            buttonChanges.Add(new(button, down, LatestMousePosition, ago, isCanceled, Keystrokes.Count));
        MouseButtons.Set(button, down);
        isButtonUsed = true;
        if (button != 0)
            return;
        if (!down)
            mouseFingers.Release();
        else if (!HasTouchScreen)
            mouseFingers.Press(LatestMousePosition, Keys.Held((int)KeyCode.LeftControl) || Keys.Held((int)KeyCode.RightControl));
    }

    /// <summary>Adds a rotation of the mouse wheel in notches. Positive values are away from the user and to the right.</summary>
    public static void Wheel(Vector2 notches)
    {
        WheelMovement += notches;
        if (!HasTouchScreen)
            mouseFingers.Wheel(notches.y, MousePosition);
    }

    /// <summary>
    /// Presses or releases a key. A key that is held repeats its keystroke, but is only reported as pressed once.
    /// </summary>
    public static void Key(KeyCode key, bool down)
    {
        bool isRepeated = down && Keys.IsDown((int)key);
        if (down && !Keys.Held((int)key))
        {
            TakenKeys.Remove(key);
            if (TextInput.Takes(key))
                TakenKeys.Add(key);
        }
        Keys.Set((int)key, down);
        if (down)
            Keystrokes.Add(
                new(
                    key,
                    "",
                    withShift: IsDown(KeyCode.LeftShift, KeyCode.RightShift),
                    withControl: IsDown(KeyCode.LeftControl, KeyCode.RightControl),
                    isRepeated
                )
            );
    }

    /// <summary>Marks a key press of this frame as used by the UI, so that the game ignores it.</summary>
    public static void TakeKey(KeyCode key)
    {
        if (Keys.WentDown((int)key))
            TakenKeys.Add(key);
    }

    /// <summary>Adds text from the keyboard layout or the input method.</summary>
    public static void Text(string text)
    {
        Composition = "";
        Keystrokes.Add(new(KeyCode.None, text));
    }

    /// <summary>
    /// Sets the unfinished text of the input method. When the text is finished, <see cref="Text"/> receives it.
    /// </summary>
    public static void Compose(string text) => Composition = text;

    static bool IsDown(KeyCode left, KeyCode right) => Keys.IsDown((int)left) || Keys.IsDown((int)right);

    static void MoveMouse(Vector2 position, Vector2 movement)
    {
        if (isButtonUsed)
            nextMousePosition = position;
        else
            MousePosition = position;
        MouseMovement += movement;
    }
}
