namespace Engine.UI;

/// <summary>A button with the name of a sound event for scripts.</summary>
[ScriptApi]
public sealed class WwiseButton : Button
{
    /// <summary>Gets or sets the name of the sound event. Only scripts use it; the button does not play it.</summary>
    [Stored]
    public string? _EventName { get; set; }
}
