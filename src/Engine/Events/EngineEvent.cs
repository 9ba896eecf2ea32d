namespace Engine.Events;

/// <summary>
/// An event of a component to which others listen: code and scripts at run time, and what files wire up. A fault in one
/// listener is logged, and the others are still called.
/// </summary>
[ScriptApi]
[Stored]
public abstract class EngineEventBase
{
    /// <summary>The listeners that belong to the stored form; they are called first and stay when all others are removed.</summary>
    [NoVAzaviz]
    public List<StoredListener> listeners = [];

    /// <summary>Removes all listeners that were added at run time.</summary>
    public abstract void RemoveAllListeners();

    private protected void CallStored(object? argument)
    {
        for (int i = 0; i < listeners.Count; i++)
        {
            StoredListener listener = listeners[i];
            try
            {
                listener.Call(argument);
            }
            catch (Exception e)
            {
                Debug.LogException(e, listener.target);
            }
        }
    }
}

/// <summary>An event that brings nothing along.</summary>
[ScriptApi]
public class EngineEvent : EngineEventBase
{
    Action? added;

    public void AddListener(Action listener) => added += listener;

    /// <summary>Removes a listener; one with the same object and method is the same.</summary>
    public void RemoveListener(Action listener) => added -= listener;

    public override void RemoveAllListeners() => added = null;

    public void Invoke()
    {
        CallStored(null);
        Listeners.Call(added);
    }
}

/// <summary>An event that brings a value along.</summary>
public class EngineEvent<T> : EngineEventBase
{
    Action<T>? added;

    public void AddListener(Action<T> listener) => added += listener;

    /// <summary>Removes a listener; one with the same object and method is the same.</summary>
    public void RemoveListener(Action<T> listener) => added -= listener;

    public override void RemoveAllListeners() => added = null;

    public void Invoke(T value)
    {
        if (listeners.Count > 0)
            CallStored(value);
        Listeners.Call(added, value);
    }
}
