using Engine;

namespace VoskEngine;

/// <summary>
/// What a listener hears of a mouse button or a key: one phase a frame, so that of a click that is over within its frame the end comes
/// with the next one.
/// </summary>
sealed class ButtonWatch(int button, bool isKey)
{
    int frame = -1;
    TouchPhase? phase;
    bool isOwedPress;

    public int Button => button;

    bool WentDown => isKey ? Input.GetKeyDown((KeyCode)button) : Input.GetMouseButtonDown(button);

    bool IsHeld => isKey ? Input.GetKey((KeyCode)button) : Input.GetMouseButton(button);

    /// <summary>Without a beginning only buttons end: a key that is held when the player begins to write has ended then.</summary>
    bool WentUp => !isKey && Input.GetMouseButtonUp(button);

    /// <summary>The phase of this frame, however often one asks; null while nothing happens.</summary>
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
