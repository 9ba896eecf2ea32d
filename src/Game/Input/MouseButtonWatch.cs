using Engine;

namespace VoskEngine;

/// <summary>
/// What a listener hears of a mouse button: one phase a frame, so that of a click that is over within its frame the end comes with the
/// next one.
/// </summary>
sealed class MouseButtonWatch(int button)
{
    int frame = -1;
    TouchPhase? phase;
    bool isOwedPress;

    public int Button => button;

    /// <summary>The phase of this frame, however often one asks; null while nothing happens.</summary>
    public TouchPhase? Look()
    {
        if (frame == Time.frameCount)
            return phase;
        frame = Time.frameCount;
        bool wentDown = Input.GetMouseButtonDown(button) || isOwedPress;
        bool isHeld = Input.GetMouseButton(button);
        isOwedPress = false;
        if (phase is TouchPhase.Began or TouchPhase.Moved)
        {
            bool isOver = !isHeld || wentDown || Input.GetMouseButtonUp(button);
            isOwedPress = isOver && wentDown;
            phase = isOver ? TouchPhase.Ended : TouchPhase.Moved;
        }
        else
            phase =
                wentDown ? TouchPhase.Began
                : Input.GetMouseButtonUp(button) ? TouchPhase.Ended
                : isHeld ? TouchPhase.Moved
                : null;
        return phase;
    }
}
