using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// One load of plain data into containers. It takes effect as a whole: when something in the data does not fit, everything is as
/// it was. Scripts hear of the changes when all are in place.
/// </summary>
/// <param name="isInit">Whether these are the containers' first data, of which nobody is told.</param>
/// <param name="isNew">Whether the containers are new themselves. If something does not fit they are dropped altogether.</param>
sealed class Loading(bool isInit, bool fromDb, bool isNew = false) : IDisposable
{
    static readonly Loading plain = new(isInit: true, fromDb: false, isNew: true),
        stored = new(isInit: true, fromDb: true, isNew: true);

    /// <summary>What was under a key before. The references are the load's own.</summary>
    readonly record struct Step(ComplexDataType Container, BorrowedRef Key, BorrowedRef Old);

    /// <summary>An event, or with no name a new container that hears of its first data.</summary>
    readonly record struct News(FieldEvents? Listeners, string Event, BorrowedRef Key, BorrowedRef Value);

    readonly List<Step> steps = [];
    readonly List<News> news = [];

    public bool IsInit => isInit;
    public bool FromDb => fromDb;

    /// <summary>The load of a container that is made for it.</summary>
    public static Loading OfNew(bool fromDb) => fromDb ? stored : plain;

    /// <summary>Notes what a container had, before that changes.</summary>
    /// <param name="old">Null for nothing.</param>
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

    /// <summary>Lets a container that the load has made run its hook.</summary>
    public void TellInitialised(BorrowedRef made)
    {
        if (!isInit)
            news.Add(new(null, "", default, Keep(made)));
    }

    /// <summary>Everything fits: lets go of what was replaced, and tells.</summary>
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
