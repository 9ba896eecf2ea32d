namespace Engine;

/// <summary>
/// A single input for a text field: either a key or typed text. A key that is held repeats its keystroke. The keystrokes of a
/// frame are in the order of typing, and each key has the state of Shift and Control at its time.
/// </summary>
[ScriptApi]
public readonly record struct Keystroke(
    KeyCode key,
    string text,
    bool withShift = false,
    bool withControl = false,
    bool isRepeated = false
);
