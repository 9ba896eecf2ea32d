using Engine;

namespace VoskEngine;

/// <summary>
/// Converts the state of a mouse button or a key to one phase per frame. If a button is pressed and released within one frame,
/// the end is reported in the next frame.
/// </summary>
sealed class ButtonWatch(int button, bool isKey)
{
    int frame = -1;
    TouchPhase? phase;
    bool isOwedPress;

    public int Button => button;

    bool WentDown => isKey ? Input.GetKeyDown((KeyCode)button) : Input.GetMouseButtonDown(button);

    bool IsHeld => isKey ? Input.GetKey((KeyCode)button) : Input.GetMouseButton(button);

    /// <summary>
    /// Gets whether a mouse button was released. Keys always return false: a key that is held when the player starts to type must
    /// not report another end.
    /// </summary>
    bool WentUp => !isKey && Input.GetMouseButtonUp(button);

    /// <summary>
    /// Returns the phase of the current frame, or null if there is none. Several calls in a frame return the same phase.
    /// </summary>
    public TouchPhase? Look()
    {
        if (frame == Time.frameCount)
            return phase;
        frame = Time.frameCount;
        bool wentDown = WentDown || isOwedPress;
        bool isHeld = IsHeld;
        isOwedPress = false;
        if (phase is TouchPhase.Began or TouchPhase.Moved)
        {
            bool isOver = !isHeld || wentDown || WentUp;
            isOwedPress = isOver && wentDown;
            phase = isOver ? TouchPhase.Ended : TouchPhase.Moved;
        }
        else
            phase =
                wentDown ? TouchPhase.Began
                : WentUp ? TouchPhase.Ended
                : isHeld ? TouchPhase.Moved
                : null;
        return phase;
    }
}
