namespace Ambrix.AssetBundles;

// Scripts may open a store anew while their former object of it is still open, as when they set everything up again after a patch.
// Only one object can change the store at a time: the one that was last asked to. It then knows what the others have done.
public abstract partial class WritableStore
{
    /// <summary>This client's object for each store that can change it.</summary>
    static readonly Dictionary<string, WeakReference<WritableStore>> writers = [];

    /// <summary>Many may change the store at once, through the same object, also a script in the middle of a change.</summary>
    readonly ReaderWriterLockSlim changes = new(LockRecursionPolicy.SupportsRecursion);

    /// <summary>No other client has the store to change it.</summary>
    bool isOurs;

    /// <summary>Null when no object of this client can change the store at once.</summary>
    WritableStore? Writer
    {
        get
        {
            lock (writers)
                return
                    writers.TryGetValue(dataFile, out var known)
                    && known.TryGetTarget(out var writer)
                    && writer is { isWriter: true, TableFile: not null }
                    ? writer
                    : null;
        }
    }

    void TryBeWriter()
    {
        bool isWriterHere = Writer is not null;
        isWriter = !isWriterHere && Users.TryBeWriter();
        isOurs = isWriter || isWriterHere;
        if (!isWriter)
            return;
        lock (writers)
            writers[dataFile] = new(this);
    }

    /// <summary>Comes before each change, outside all other locks. Until its end no other object takes over.</summary>
    Change BeginChange()
    {
        while (true)
        {
            changes.EnterReadLock();
            if (isWriter || !isOurs || TableFile is null)
                return new(changes);
            changes.ExitReadLock();
            TakeOver();
        }
    }

    void TakeOver()
    {
        lock (writers)
        {
            if (isWriter)
                return;
            Writer?.GiveWay();
            changes.EnterWriteLock();
            try
            {
                lock (Gate)
                {
                    // On whatever thread this is: not the virtual method, which scripts may have replaced.
                    base.DisposeImpl();
                    UsedEntries.Clear();
                    TakeUnproven();
                    hasUnprovenRemovals = true;
                    Open();
                }
            }
            finally
            {
                changes.ExitWriteLock();
            }
        }
    }

    /// <summary>From now on the store can only be read through this object.</summary>
    void GiveWay()
    {
        changes.EnterWriteLock();
        try
        {
            lock (Gate)
            {
                Prove();
                journal.Dispose();
                freeEntries.Clear();
                isWriter = false;
                Users.BeReader();
            }
        }
        finally
        {
            changes.ExitWriteLock();
        }
    }

    readonly ref struct Change(ReaderWriterLockSlim changes)
    {
        public void Dispose() => changes.ExitReadLock();
    }
}
