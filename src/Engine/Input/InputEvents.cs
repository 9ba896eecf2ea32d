namespace Engine.Platform;

/// <summary>
/// Where devices report what happened; <see cref="Input"/> answers from it. The window feeds it, and so can a test.
/// Positions are in screen pixels from the bottom left.
/// </summary>
public static class InputEvents
{
    internal static readonly Fingers Fingers = new();
    internal static readonly Buttons MouseButtons = new(8);
    internal static readonly Buttons Keys = new(512);
    internal static readonly List<Keystroke> Keystrokes = [];

    /// <summary>The keys that were last pressed for the UI, as to write with them, and not for the game.</summary>
    internal static readonly HashSet<KeyCode> TakenKeys = [];
    static readonly List<ButtonChange> buttonChanges = [];
    static readonly MouseFingers mouseFingers = new(Fingers);
    static long? leadingFinger;
    static bool isButtonUsed;
    static Vector2? nextMousePosition;

    /// <summary>
    /// Outside until the mouse is seen in the window. In a frame in which a button is used it is the place where that happened: the mouse
    /// may have gone far since.
    /// </summary>
    internal static Vector2 MousePosition { get; private set; } = new(-1f, -1f);

    internal static Vector2 MouseMovement { get; private set; }
    internal static Vector2 WheelMovement { get; private set; }
    internal static string Composition { get; private set; } = "";

    /// <summary>Without a touch screen the mouse stands in for fingers.</summary>
    public static bool HasTouchScreen { get; set; }

    /// <summary>What the buttons of the mouse did in this frame, in order: a button can go down and up several times.</summary>
    public static IReadOnlyList<ButtonChange> ButtonChanges => buttonChanges;

    /// <summary>Where the mouse is now, whatever happened in this frame.</summary>
    public static Vector2 LatestMousePosition => nextMousePosition ?? MousePosition;

    /// <summary>Ends what belongs to the last frame only; the events that follow make up the new one.</summary>
    /// <param name="wasSeen">
    /// Off while the program is paused: what was pressed or let go since is for the first frame after that, but not how far things
    /// have moved.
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

    /// <summary>Another window gets the keys, and maybe the end of a press too, so all presses end here.</summary>
    public static void Interrupt()
    {
        Fingers.CancelAll();
        leadingFinger = null;
        for (int button = 0; button < MouseButtons.Count; button++)
            MouseButton(button, false, isCanceled: true);
    }

    /// <summary>The first finger down drives the left mouse button too, until it lifts.</summary>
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

    /// <summary>The movement is given apart because a locked pointer moves without changing its position.</summary>
    public static void MouseMove(Vector2 position, Vector2 movement)
    {
        MoveMouse(position, movement);
        mouseFingers.Move(position);
    }

    /// <param name="ago">How many seconds ago: at a low frame rate that can be a while.</param>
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

    /// <summary>Notches of the wheel, positive away from the person and to the right.</summary>
    public static void Wheel(Vector2 notches)
    {
        WheelMovement += notches;
        if (!HasTouchScreen)
            mouseFingers.Wheel(notches.y, MousePosition);
    }

    /// <summary>A key that is held down repeats its keystroke, but went down only once.</summary>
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

    /// <summary>The key has done something in the UI if it was pressed in this frame, and is no order to the game.</summary>
    public static void TakeKey(KeyCode key)
    {
        if (Keys.WentDown((int)key))
            TakenKeys.Add(key);
    }

    /// <summary>Text as the keyboard layout or the input method composed it.</summary>
    public static void Text(string text)
    {
        Composition = "";
        Keystrokes.Add(new(KeyCode.None, text));
    }

    /// <summary>What the input method has composed so far; it comes again as text once it is finished.</summary>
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
