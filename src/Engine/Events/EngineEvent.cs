namespace Engine.Events;

/// <summary>
/// The base class of component events. Code and scripts add listeners at run time; files can store further ones. If a listener
/// throws an exception, the exception is logged and the remaining listeners are still called.
/// </summary>
[ScriptApi]
[Stored]
public abstract class EngineEventBase
{
    /// <summary>
    /// The listeners that are stored in files. They are called before the others, and <see cref="RemoveAllListeners"/> does not
    /// remove them.
    /// </summary>
    [NoVAzaviz]
    public List<StoredListener> listeners = [];

    /// <summary>Removes all listeners that were added at run time.</summary>
    public abstract void RemoveAllListeners();

    /// <param name="canContinue">
    /// Called before each listener; the remaining listeners are skipped when it returns false. Null calls all listeners.
    /// </param>
    private protected void CallStored(object? argument, Func<bool>? canContinue = null)
    {
        for (int i = 0; i < listeners.Count && canContinue?.Invoke() != false; i++)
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

/// <summary>An event without a value.</summary>
[ScriptApi]
public class EngineEvent : EngineEventBase
{
    Action? runtimeListeners;

    public void AddListener(Action listener) => runtimeListeners += listener;

    /// <summary>Removes a listener. Listeners are equal if they call the same method of the same object.</summary>
    public void RemoveListener(Action listener) => runtimeListeners -= listener;

    public override void RemoveAllListeners() => runtimeListeners = null;

    public void Invoke()
    {
        CallStored(null);
        Listeners.Call(runtimeListeners);
    }
}

/// <summary>An event that passes a value to its listeners.</summary>
public class EngineEvent<T> : EngineEventBase
{
    private protected Action<T>? runtimeListeners;

    public void AddListener(Action<T> listener) => runtimeListeners += listener;

    /// <summary>Removes a listener. Listeners are equal if they call the same method of the same object.</summary>
    public void RemoveListener(Action<T> listener) => runtimeListeners -= listener;

    public override void RemoveAllListeners() => runtimeListeners = null;

    public virtual void Invoke(T value)
    {
        if (listeners.Count > 0)
            CallStored(value);
        Listeners.Call(runtimeListeners, value);
    }
}

/// <summary>
/// Reports the new value of a control. If a listener changes the value again, all listeners receive the new value immediately,
/// and those that have not yet received the previous value skip it. The last value that each listener received is therefore
/// always the current one.
/// </summary>
public class ValueEvent<T> : EngineEvent<T>
{
    [NotStored]
    int callCount;

    public override void Invoke(T value)
    {
        int call = ++callCount;
        if (listeners.Count > 0)
            CallStored(call, value);
        Listeners.Call(
            runtimeListeners,
            (Event: this, call, value),
            static (listener, state) =>
            {
                if (state.call == state.Event.callCount)
                    listener(state.value);
            }
        );
    }

    void CallStored(int call, T value) => CallStored(value, () => call == callCount);
}
