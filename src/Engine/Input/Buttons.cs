namespace Engine;

/// <summary>
/// Which of a device's numbered buttons are held, and which went down or up in this frame. A press that ends within its
/// frame still counts as held in it, so that nobody misses a quick click.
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

    /// <summary>It is held at this moment, between two events of the frame.</summary>
    public bool IsDown(int button) => Known(button) && held[button];

    public bool WentDown(int button) => Known(button) && downFrame[button] == frame;

    public bool WentUp(int button) => Known(button) && upFrame[button] == frame;

    bool Known(int button) => (uint)button < (uint)held.Length;
}
