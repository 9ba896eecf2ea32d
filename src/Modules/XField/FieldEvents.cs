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
        Listener[] before = listeners;
        listeners = [.. before.Where(listener => listener.Event != name || listener.Id != id)];
        foreach (Listener gone in before.Except(listeners))
            gone.Callback.Dispose();
    }

    public void Clear()
    {
        Listener[] before = listeners;
        listeners = [];
        foreach (Listener gone in before)
            gone.Callback.Dispose();
    }

    /// <summary>Calls the callbacks of an event. An exception of a callback is reported and does not affect the others.</summary>
    /// <param name="old">The second argument, if the event has one.</param>
    public void Fire(string name, BorrowedRef key, BorrowedRef old = default)
    {
        using NewRef kept = key.Own();
        foreach (Listener listener in listeners)
        {
            if (listener.Event != name || !listener.Callback.IsAlive)
                continue;
            if (old.IsNull)
                listener.Callback.TryCall(key);
            else
                listener.Callback.TryCall(key, old);
        }
    }

    public void Visit(PyVisitor visitor)
    {
        foreach (Listener listener in listeners)
            visitor.Visit(listener.Callback);
    }
}
