using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// A load of plain data into containers. If a part of the data is invalid, all containers get their previous content back.
/// Scripts are notified after everything is loaded.
/// </summary>
/// <param name="isInit">Whether the containers receive their first data. In this case no callbacks are called.</param>
/// <param name="isNew">
/// Whether the containers themselves are new. If the data is invalid, they are discarded, so their content is not restored.
/// </param>
sealed class DataLoad(bool isInit, bool fromDb, bool isNew = false) : IDisposable
{
    static readonly DataLoad newContainerLoad = new(isInit: true, fromDb: false, isNew: true),
        newContainerDatabaseLoad = new(isInit: true, fromDb: true, isNew: true);

    /// <summary>The previous value under a key. The load owns the references.</summary>
    readonly record struct PreviousValue(ComplexDataType Container, BorrowedRef Key, BorrowedRef Value);

    /// <summary>
    /// A scheduled call of the callbacks for an event. If the name of the event is empty, the init hook of a new container is
    /// called instead.
    /// </summary>
    readonly record struct PendingEvent(FieldEvents? Listeners, string Event, BorrowedRef Key, BorrowedRef Value);

    readonly List<PreviousValue> previousValues = [];
    readonly List<PendingEvent> pendingEvents = [];

    public bool IsInit => isInit;
    public bool FromDb => fromDb;

    /// <summary>Returns the load for a container that is being created.</summary>
    public static DataLoad ForNewContainer(bool fromDb) => fromDb ? newContainerDatabaseLoad : newContainerLoad;

    /// <summary>
    /// Stores the previous value of a container before it is changed. For a new container, the value is released instead.
    /// </summary>
    /// <param name="oldValue">The previous value, or null if there was none.</param>
    public void StorePreviousValue(ComplexDataType container, BorrowedRef key, BorrowedRef oldValue)
    {
        if (isNew)
            container.ReleaseReplacedValue(key, oldValue);
        else
            previousValues.Add(new(container, AddReference(key), AddReference(oldValue)));
    }

    public void AddEvent(FieldEvents? listeners, string name, BorrowedRef key, BorrowedRef oldValue = default)
    {
        if (!isInit && listeners is not null)
            pendingEvents.Add(new(listeners, name, AddReference(key), AddReference(oldValue)));
    }

    /// <summary>Schedules the hook of a container that the load has created.</summary>
    public void ScheduleInitHook(BorrowedRef container)
    {
        if (!isInit)
            pendingEvents.Add(new(null, "", default, AddReference(container)));
    }

    /// <summary>Completes the load: releases the replaced values and notifies scripts.</summary>
    public void Complete()
    {
        foreach (PreviousValue previous in previousValues)
            previous.Container.ReleaseReplacedValue(previous.Key, previous.Value);
        foreach (PendingEvent pendingEvent in pendingEvents)
            if (pendingEvent.Listeners is { } listeners)
                listeners.Fire(pendingEvent.Event, pendingEvent.Key, pendingEvent.Value);
            else
                ComplexDataType.FromValue(pendingEvent.Value)!.CallInitHooks();
    }

    public void RollBack()
    {
        for (int i = previousValues.Count - 1; i >= 0; i--)
            previousValues[i].Container.Restore(previousValues[i].Key, previousValues[i].Value);
    }

    public void Dispose()
    {
        foreach (PreviousValue previous in previousValues)
            ReleaseReferences(previous.Key, previous.Value);
        foreach (PendingEvent pendingEvent in pendingEvents)
            ReleaseReferences(pendingEvent.Key, pendingEvent.Value);
    }

    static BorrowedRef AddReference(BorrowedRef value) => value.IsNull ? value : value.Own().Borrow();

    static void ReleaseReferences(BorrowedRef first, BorrowedRef second)
    {
        new NewRef(first.Pointer).Dispose();
        new NewRef(second.Pointer).Dispose();
    }
}
