namespace Engine.Events;

/// <summary>
/// Calls those who listen to something, each of them whatever the others do: a fault is logged with the object that it is
/// about, and the next one has its turn. They may add and remove listeners and destroy anything meanwhile; the call goes to
/// those who were there when it began.
/// </summary>
public static class Listeners
{
    public static void Call(Action? listeners) => Call(listeners, 0, static (listener, _) => listener());

    public static void Call<T>(Action<T>? listeners, T value) =>
        Call(listeners, value, static (listener, value) => listener(value));

    public static void Call<T1, T2>(Action<T1, T2>? listeners, T1 first, T2 second) =>
        Call(listeners, (first, second), static (listener, values) => listener(values.first, values.second));

    /// <summary>For listeners of any other kind: <paramref name="call"/> hands one of them what there is to say.</summary>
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
    /// Cuts a destroyed object off from all who listen to it and from what scripts have given it, alone or in collections. A script
    /// that holds the object and is held by it could otherwise never be freed.
    /// </summary>
    internal static void DropAll(Object o)
    {
        var fields = ListenerFields.Of(o);
        ref byte start = ref FieldOffsets.Start(o);
        foreach (nint offset in fields.Single)
        {
            ref object? listener = ref FieldOffsets.At<object?>(ref start, offset);
            if (listener is Delegate or IScriptHandle)
                listener = null;
        }
        foreach (nint offset in fields.Events)
            FieldOffsets.At<EngineEventBase?>(ref start, offset)?.RemoveAllListeners();
        foreach (nint offset in fields.Collections)
        {
            // Somebody may just be going through the old one.
            ref object? collection = ref FieldOffsets.At<object?>(ref start, offset);
            if (collection is not null)
                collection = Activator.CreateInstance(collection.GetType());
        }
    }
}
