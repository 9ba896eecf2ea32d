namespace Engine.Events;

/// <summary>The data of an event.</summary>
[ScriptApi]
public class EventData
{
    /// <summary>
    /// Gets whether a handler has used the event. Keys that an input field has used do not select other controls.
    /// </summary>
    public bool used { get; private set; }

    public void Use() => used = true;

    internal void Reset() => used = false;
}

/// <summary>The data of an arrow key event, with the direction on the screen.</summary>
[ScriptApi]
public sealed class MoveEventData(Vector2 direction) : EventData
{
    public Vector2 direction { get; } = direction;
}
