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
sealed class Loading(bool isInit, bool fromDb, bool isNew = false) : IDisposable
{
    static readonly Loading plain = new(isInit: true, fromDb: false, isNew: true),
        stored = new(isInit: true, fromDb: true, isNew: true);

    /// <summary>The previous value under a key. The load owns the references.</summary>
    readonly record struct Step(ComplexDataType Container, BorrowedRef Key, BorrowedRef Old);

    /// <summary>
    /// An event for callbacks. If its name is empty, it is the first data of a new container, whose hook must be called.
    /// </summary>
    readonly record struct News(FieldEvents? Listeners, string Event, BorrowedRef Key, BorrowedRef Value);

    readonly List<Step> steps = [];
    readonly List<News> news = [];

    public bool IsInit => isInit;
    public bool FromDb => fromDb;

    /// <summary>Returns the load for a container that is being created.</summary>
    public static Loading OfNew(bool fromDb) => fromDb ? stored : plain;

    /// <summary>Stores the previous value of a container before it is changed.</summary>
    /// <param name="old">The previous value, or null if there was none.</param>
    public void Note(ComplexDataType container, BorrowedRef key, BorrowedRef old)
    {
        if (isNew)
            container.LetGo(key, old);
        else
            steps.Add(new(container, Keep(key), Keep(old)));
    }

    public void Tell(FieldEvents? listeners, string name, BorrowedRef key, BorrowedRef old = default)
    {
        if (!isInit && listeners is not null)
            news.Add(new(listeners, name, Keep(key), Keep(old)));
    }

    /// <summary>Schedules the hook of a container that the load has created.</summary>
    public void TellInitialised(BorrowedRef made)
    {
        if (!isInit)
            news.Add(new(null, "", default, Keep(made)));
    }

    /// <summary>Completes the load: releases the replaced values and notifies scripts.</summary>
    public void Finish()
    {
        foreach (Step step in steps)
            step.Container.LetGo(step.Key, step.Old);
        foreach (News item in news)
            if (item.Listeners is { } listeners)
                listeners.Fire(item.Event, item.Key, item.Value);
            else
                ComplexDataType.Of(item.Value)!.TellInitialised();
    }

    public void TakeBack()
    {
        for (int i = steps.Count - 1; i >= 0; i--)
            steps[i].Container.Restore(steps[i].Key, steps[i].Old);
    }

    public void Dispose()
    {
        foreach (Step step in steps)
            Drop(step.Key, step.Old);
        foreach (News item in news)
            Drop(item.Key, item.Value);
    }

    static BorrowedRef Keep(BorrowedRef value) => value.IsNull ? value : value.Own().Borrow();

    static void Drop(BorrowedRef first, BorrowedRef second)
    {
        new NewRef(first.Pointer).Dispose();
        new NewRef(second.Pointer).Dispose();
    }
}
