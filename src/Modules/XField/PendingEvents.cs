/*
 * Queues events with strong references to their arguments, so that Fire can deliver them in order
 * later, and Dispose releases them whether or not they were fired.
 */
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>The events of a load, held back until everything is in place.</summary>
sealed class PendingEvents(FieldEvents target) : IDisposable
{
    readonly List<(string Event, PyObject Key, PyObject? Old)> events = [];

    /// <summary>
    /// A missing old value stays null, so Fire calls the callbacks with the key alone.
    /// </summary>
    public void Add(string name, BorrowedRef key, BorrowedRef old = default) =>
        events.Add((name, new(key), old.IsNull ? null : new(old)));

    public void Fire()
    {
        foreach (var (name, key, old) in events)
            target.Fire(name, key.Ref, old is null ? default : old.Ref);
    }

    public void Dispose()
    {
        foreach (var (_, key, old) in events)
        {
            key.Dispose();
            old?.Dispose();
        }
    }
}
