namespace Engine.Platform;

/// <summary>A button of the mouse went down or up.</summary>
/// <param name="Position">Where the mouse was then.</param>
/// <param name="Ago">How many seconds before this frame that was.</param>
/// <param name="IsCanceled">The mouse let go of it without meaning it.</param>
/// <param name="Typed">How many keystrokes of the frame came before.</param>
public readonly record struct ButtonChange(int Button, bool IsDown, Vector2 Position, double Ago, bool IsCanceled, int Typed);
