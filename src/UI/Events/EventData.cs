namespace Engine.Events;

/// <summary>What an event brings along.</summary>
[ScriptApi]
public class EventData
{
    /// <summary>Somebody has done what the event asks for; keys that a field has used do not move on to other controls.</summary>
    public bool used { get; private set; }

    public void Use() => used = true;

    internal void Reset() => used = false;
}

/// <summary>An arrow key, as a direction on the screen.</summary>
[ScriptApi]
public sealed class MoveEventData(Vector2 direction) : EventData
{
    public Vector2 direction { get; } = direction;
}
