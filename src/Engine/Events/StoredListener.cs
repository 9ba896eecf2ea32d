namespace Engine.Events;

/// <summary>
/// A listener that is stored in a file: the name of a method and the scene object or component to call it on. The method receives
/// the value of the event or a fixed argument.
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

    internal void Call(object? eventValue)
    {
        if (!target.Exists())
            return;
        object? value = argument switch
        {
            ListenerArgument.Event => eventValue,
            ListenerArgument.Number => number,
            ListenerArgument.Text => text,
            ListenerArgument.Flag => flag,
            ListenerArgument.Reference => reference,
            _ => null,
        };
        if (!NamedMethodInvoker.Call(target, method, value))
            Debug.LogError($"{target.GetType()} has no method {method} that an event can call", target);
    }
}

/// <summary>The argument that a stored listener passes to its method.</summary>
public enum ListenerArgument
{
    /// <summary>The value of the event, if the event has one.</summary>
    Event,
    None,
    Number,
    Text,
    Flag,
    Reference,
}
