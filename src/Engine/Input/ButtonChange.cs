namespace Engine.Platform;

/// <summary>A press or release of a mouse button.</summary>
/// <param name="Position">The position of the mouse at that time.</param>
/// <param name="Age">The time in seconds between the event and the start of this frame.</param>
/// <param name="IsCanceled">
/// Whether the button was released by the system instead of the player, for example because the window lost the focus.
/// </param>
/// <param name="PrecedingKeystrokes">The number of keystrokes in the same frame that came before the event.</param>
public readonly record struct ButtonChange(
    int Button,
    bool IsDown,
    Vector2 Position,
    double Age,
    bool IsCanceled,
    int PrecedingKeystrokes
);
