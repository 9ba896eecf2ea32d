namespace Engine.UI;

/// <summary>A button that scripts give a sound.</summary>
[ScriptApi]
public sealed class WwiseButton : Button
{
    /// <summary>The name of the sound's event, for scripts: nothing else plays it.</summary>
    [Stored]
    public string? _EventName { get; set; }
}
