namespace Engine.Events;

/// <summary>
/// Calls each listener of an event. If a listener throws an exception, the exception is logged with the listener's object, and
/// the remaining listeners are still called. Listeners may add and remove listeners and destroy any object; the call uses the
/// listeners that were registered when it started.
/// </summary>
public static class Listeners
{
    public static void Call(Action? listeners) => Call(listeners, 0, static (listener, _) => listener());

    public static void Call<T>(Action<T>? listeners, T value) =>
        Call(listeners, value, static (listener, value) => listener(value));

    public static void Call<T1, T2>(Action<T1, T2>? listeners, T1 first, T2 second) =>
        Call(listeners, (first, second), static (listener, values) => listener(values.first, values.second));

    /// <summary>Calls listeners of any delegate type. <paramref name="call"/> invokes a single listener with the value.</summary>
    public static void Call<TListener, TValue>(TListener? listeners, TValue value, Action<TListener, TValue> call)
        where TListener : Delegate
    {
        foreach (TListener listener in Delegate.EnumerateInvocationList(listeners))
        {
            try
            {
                call(listener, value);
            }
            catch (Exception e)
            {
                Debug.LogException(e, listener.Target as Object);
            }
        }
    }

    /// <summary>
    /// Removes all listeners and script values from the fields of a destroyed object, including those in collections. Otherwise,
    /// an object and a script that refer to each other could never be freed.
    /// </summary>
    internal static void RemoveAll(Object o)
    {
        var fields = ListenerFields.Get(o);
        ref byte fieldStart = ref FieldOffsets.Start(o);
        foreach (nint offset in fields.SingleListeners)
        {
            ref object? listener = ref FieldOffsets.GetField<object?>(ref fieldStart, offset);
            if (listener is Delegate or IScriptHandle)
                listener = null;
        }
        foreach (nint offset in fields.Events)
            FieldOffsets.GetField<EngineEventBase?>(ref fieldStart, offset)?.RemoveAllListeners();
        foreach (nint offset in fields.Collections)
        {
            // Replace the collection instead of clearing it: the caller may be iterating over it.
            ref object? collection = ref FieldOffsets.GetField<object?>(ref fieldStart, offset);
            if (collection is not null)
                collection = Activator.CreateInstance(collection.GetType());
        }
    }
}
