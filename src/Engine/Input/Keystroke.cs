namespace Engine;

/// <summary>
/// One thing typed, for text fields: either a key, repeated while it is held, or the text that came of the typing. What is
/// typed within a frame keeps its order, and a key knows whether Shift and Control were held with it.
/// </summary>
[ScriptApi]
public readonly record struct Keystroke(
    KeyCode key,
    string text,
    bool withShift = false,
    bool withControl = false,
    bool isRepeated = false
);
