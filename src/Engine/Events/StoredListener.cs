namespace Engine.Events;

/// <summary>
/// A listener that a file wires up: a method by its name, of a scene object or component, called with what the event
/// brings along or with a fixed argument.
/// </summary>
[Stored]
public sealed class StoredListener
{
    public Object? target;
    public string method = "";
    public ListenerArgument argument;
    public double number;
    public string text = "";
    public bool flag;
    public Object? reference;

    internal void Call(object? fromEvent)
    {
        if (!target.Exists())
            return;
        object? given = argument switch
        {
            ListenerArgument.Event => fromEvent,
            ListenerArgument.Number => number,
            ListenerArgument.Text => text,
            ListenerArgument.Flag => flag,
            ListenerArgument.Reference => reference,
            _ => null,
        };
        if (!NamedMethod.Call(target, method, given))
            Debug.LogError($"{target.GetType()} has no method {method} that an event can call", target);
    }
}

/// <summary>What a stored listener is called with.</summary>
public enum ListenerArgument
{
    /// <summary>What the event brings along, if it does.</summary>
    Event,
    None,
    Number,
    Text,
    Flag,
    Reference,
}
