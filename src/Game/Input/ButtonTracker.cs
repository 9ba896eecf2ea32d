using Engine;

namespace VoskEngine;

/// <summary>
/// Converts the state of a mouse button or a key to one phase per frame. If a button is pressed and released within one frame,
/// the end is reported in the next frame.
/// </summary>
sealed class ButtonTracker(int button, bool isKey)
{
    int lastFrame = -1;
    TouchPhase? phase;
    bool isPressPending;

    public int Button => button;

    bool WasPressed => isKey ? Input.GetKeyDown((KeyCode)button) : Input.GetMouseButtonDown(button);

    bool IsPressed => isKey ? Input.GetKey((KeyCode)button) : Input.GetMouseButton(button);

    /// <summary>
    /// Gets whether the mouse button was released. Always returns false for keys: if the player starts to type in a text field
    /// while a key is held, the end of the press is reported immediately, and must not be reported again.
    /// </summary>
    bool WasReleased => !isKey && Input.GetMouseButtonUp(button);

    /// <summary>
    /// Returns the phase of the current frame, or null if there is none. Several calls in a frame return the same phase.
    /// </summary>
    public TouchPhase? GetPhase()
    {
        if (lastFrame == Time.frameCount)
            return phase;
        lastFrame = Time.frameCount;
        bool wasPressed = WasPressed || isPressPending;
        bool isPressed = IsPressed;
        isPressPending = false;
        if (phase is TouchPhase.Began or TouchPhase.Moved)
        {
            bool hasEnded = !isPressed || wasPressed || WasReleased;
            isPressPending = hasEnded && wasPressed;
            phase = hasEnded ? TouchPhase.Ended : TouchPhase.Moved;
        }
        else
            phase =
                wasPressed ? TouchPhase.Began
                : WasReleased ? TouchPhase.Ended
                : isPressed ? TouchPhase.Moved
                : null;
        return phase;
    }
}
