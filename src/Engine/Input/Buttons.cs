namespace Engine;

/// <summary>
/// The state of a device's numbered buttons: which are pressed, and which were pressed or released in this frame. A button that
/// is pressed and released in the same frame still counts as held in that frame, so that quick clicks are not missed.
/// </summary>
sealed class Buttons(int count)
{
    readonly bool[] held = new bool[count];
    readonly int[] downFrame = new int[count];
    readonly int[] upFrame = new int[count];
    int frame = 1;

    public int Count => count;

    public void BeginFrame() => frame++;

    public void Set(int button, bool down)
    {
        if (!Known(button) || held[button] == down)
            return;
        held[button] = down;
        (down ? downFrame : upFrame)[button] = frame;
    }

    public bool Held(int button) => Known(button) && (held[button] || downFrame[button] == frame);

    /// <summary>
    /// Returns whether the button is pressed right now. Unlike <see cref="Held"/>, this can change within a frame.
    /// </summary>
    public bool IsDown(int button) => Known(button) && held[button];

    public bool WentDown(int button) => Known(button) && downFrame[button] == frame;

    public bool WentUp(int button) => Known(button) && upFrame[button] == frame;

    bool Known(int button) => (uint)button < (uint)held.Length;
}
