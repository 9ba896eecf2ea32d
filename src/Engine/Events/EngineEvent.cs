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

    /// <param name="goesOn">Asked before each listener; null for always.</param>
    private protected void CallStored(object? argument, Func<bool>? goesOn = null)
    {
        for (int i = 0; i < listeners.Count && goesOn?.Invoke() != false; i++)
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
    private protected Action<T>? added;

    public void AddListener(Action<T> listener) => added += listener;

    /// <summary>Removes a listener; one with the same object and method is the same.</summary>
    public void RemoveListener(Action<T> listener) => added -= listener;

    public override void RemoveAllListeners() => added = null;

    public virtual void Invoke(T value)
    {
        if (listeners.Count > 0)
            CallStored(value);
        Listeners.Call(added, value);
    }
}

/// <summary>
/// Tells of the value of a control. When a listener corrects it, all hear of the new value at once and nobody of the former one any
/// more, so that what each has heard last is what the control has.
/// </summary>
public class ValueEvent<T> : EngineEvent<T>
{
    [NotStored]
    int calls;

    public override void Invoke(T value)
    {
        int call = ++calls;
        if (listeners.Count > 0)
            CallStored(call, value);
        Listeners.Call(
            added,
            (Event: this, call, value),
            static (listener, told) =>
            {
                if (told.call == told.Event.calls)
                    listener(told.value);
            }
        );
    }

    void CallStored(int call, T value) => CallStored(value, () => call == calls);
}
