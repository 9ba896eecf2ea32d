using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// The callbacks that scripts have registered for a container. Callbacks can be added and removed while they are being called.
/// </summary>
sealed class FieldEvents : IPyReferences
{
    readonly record struct Listener(string Event, int Id, PyFunction Callback);

    Listener[] listeners = [];
    int lastId;

    public int Add(string name, PyFunction callback)
    {
        listeners = [.. listeners, new(name, ++lastId, callback)];
        return lastId;
    }

    public void Remove(string name, int id)
    {
        Listener[] oldListeners = listeners;
        listeners = [.. oldListeners.Where(listener => listener.Event != name || listener.Id != id)];
        foreach (Listener removedListener in oldListeners.Except(listeners))
            removedListener.Callback.Dispose();
    }

    public void Clear()
    {
        Listener[] oldListeners = listeners;
        listeners = [];
        foreach (Listener removedListener in oldListeners)
            removedListener.Callback.Dispose();
    }

    /// <summary>
    /// Calls the callbacks of an event. An exception of a callback is reported and does not affect the other callbacks.
    /// </summary>
    /// <param name="oldValue">The second argument, if the event has one.</param>
    public void Fire(string name, BorrowedRef key, BorrowedRef oldValue = default)
    {
        using NewRef keptKey = key.Own();
        foreach (Listener listener in listeners)
        {
            if (listener.Event != name || !listener.Callback.IsAlive)
                continue;
            if (oldValue.IsNull)
                listener.Callback.TryCall(key);
            else
                listener.Callback.TryCall(key, oldValue);
        }
    }

    public void Visit(PyVisitor visitor)
    {
        foreach (Listener listener in listeners)
            visitor.Visit(listener.Callback);
    }
}
