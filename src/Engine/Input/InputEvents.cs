namespace Engine.Platform;

/// <summary>
/// Receives input events from the window or from tests. Scripts and components read the result from <see cref="Input"/>.
/// Positions are in screen pixels from the bottom left.
/// </summary>
public static class InputEvents
{
    internal static readonly Fingers Fingers = new();
    internal static readonly ButtonStates MouseButtons = new(8);
    internal static readonly ButtonStates Keys = new(512);
    internal static readonly List<Keystroke> Keystrokes = [];

    /// <summary>
    /// The keys whose last press was used by the UI, for example for typing, and that the game therefore ignores.
    /// </summary>
    internal static readonly HashSet<KeyCode> UsedKeys = [];
    static readonly List<ButtonChange> buttonChanges = [];
    static readonly TouchSimulator touchSimulator = new(Fingers);
    static long? primaryFinger;
    static bool hasButtonEvent;
    static Vector2? nextMousePosition;

    /// <summary>
    /// Gets the position of the mouse, which is (-1, -1) until the mouse enters the window. In a frame in which buttons are
    /// pressed or released, this is the position of the first such event, even if the mouse has moved on since.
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
    /// <param name="hasPreviousFrameRun">
    /// Whether the previous frame ran. This is false while the program is paused: presses and releases are then kept for the
    /// first frame after the pause, but movements and keystrokes are discarded.
    /// </param>
    public static void BeginFrame(bool hasPreviousFrameRun = true)
    {
        Keystrokes.Clear();
        MouseMovement = default;
        WheelMovement = default;
        if (!hasPreviousFrameRun)
            return;
        Fingers.BeginFrame();
        MouseButtons.BeginFrame();
        Keys.BeginFrame();
        touchSimulator.BeginFrame();
        buttonChanges.Clear();
        hasButtonEvent = false;
        MousePosition = nextMousePosition ?? MousePosition;
        nextMousePosition = null;
    }

    /// <summary>
    /// Cancels all touches and releases all mouse buttons. Called when the window loses the focus, because another window may
    /// then receive the releases.
    /// </summary>
    public static void ReleaseAll()
    {
        Fingers.CancelAll();
        primaryFinger = null;
        for (int button = 0; button < MouseButtons.Count; button++)
            MouseButton(button, false, isCanceled: true);
    }

    /// <summary>
    /// Starts a touch. The first finger also moves the mouse and holds its left button until the finger lifts.
    /// </summary>
    public static void FingerDown(long fingerId, Vector2 position)
    {
        Fingers.Down(fingerId, position);
        if (primaryFinger is not null)
            return;
        primaryFinger = fingerId;
        MousePosition = position;
        MouseButtons.Set(0, true);
    }

    public static void FingerMove(long fingerId, Vector2 position)
    {
        Fingers.Move(fingerId, position);
        if (primaryFinger == fingerId)
            UpdateMousePosition(position, position - MousePosition);
    }

    public static void FingerUp(long fingerId, bool isCanceled = false)
    {
        Fingers.Up(fingerId, isCanceled ? TouchPhase.Canceled : TouchPhase.Ended);
        if (primaryFinger != fingerId)
            return;
        primaryFinger = null;
        MouseButtons.Set(0, false);
    }

    /// <summary>
    /// Moves the mouse. The movement is a separate parameter, because a locked pointer moves without a change of its position.
    /// </summary>
    public static void MouseMove(Vector2 position, Vector2 movement)
    {
        UpdateMousePosition(position, movement);
        touchSimulator.Move(position);
    }

    /// <param name="age">The number of seconds since the event. At a low frame rate, events can be noticeably old.</param>
    public static void MouseButton(int button, bool isDown, double age = 0.0, bool isCanceled = false)
    {
        if (MouseButtons.IsDown(button) != isDown)
            buttonChanges.Add(new(button, isDown, LatestMousePosition, age, isCanceled, Keystrokes.Count));
        MouseButtons.Set(button, isDown);
        hasButtonEvent = true;
        if (button != 0)
            return;
        if (!isDown)
            touchSimulator.Release();
        else if (!HasTouchScreen)
            touchSimulator.Press(
                LatestMousePosition,
                Keys.IsHeld((int)KeyCode.LeftControl) || Keys.IsHeld((int)KeyCode.RightControl)
            );
    }

    /// <summary>Adds a rotation of the mouse wheel in notches. Positive values are away from the user and to the right.</summary>
    public static void MouseWheel(Vector2 notches)
    {
        WheelMovement += notches;
        if (!HasTouchScreen)
            touchSimulator.Wheel(notches.y, MousePosition);
    }

    /// <summary>
    /// Presses or releases a key. A key that is held repeats its keystroke, but is only reported as pressed once.
    /// </summary>
    public static void Key(KeyCode key, bool isDown)
    {
        bool isRepeated = isDown && Keys.IsDown((int)key);
        if (isDown && !Keys.IsHeld((int)key))
        {
            UsedKeys.Remove(key);
            if (TextInput.CapturesKey(key))
                UsedKeys.Add(key);
        }
        Keys.Set((int)key, isDown);
        if (isDown)
            Keystrokes.Add(
                new(
                    key,
                    "",
                    withShift: IsEitherDown(KeyCode.LeftShift, KeyCode.RightShift),
                    withControl: IsEitherDown(KeyCode.LeftControl, KeyCode.RightControl),
                    isRepeated
                )
            );
    }

    /// <summary>Marks a key press of this frame as used by the UI, so that the game ignores it.</summary>
    public static void MarkKeyUsed(KeyCode key)
    {
        if (Keys.WasPressed((int)key))
            UsedKeys.Add(key);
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

    static bool IsEitherDown(KeyCode left, KeyCode right) => Keys.IsDown((int)left) || Keys.IsDown((int)right);

    static void UpdateMousePosition(Vector2 position, Vector2 movement)
    {
        if (hasButtonEvent)
            nextMousePosition = position;
        else
            MousePosition = position;
        MouseMovement += movement;
    }
}
