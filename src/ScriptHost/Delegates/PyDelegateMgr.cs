using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Caches the delegates for script functions. The same function and delegate type always produce the same delegate as long as C#
/// uses it, so that a function that was added to an event can be removed again. Functions are compared with the equality of
/// Python, because each access to a bound method creates a new object.
/// </summary>
static class PyDelegateMgr
{
    /// <summary>
    /// A node in the linked list of delegates whose functions have the same hash. Most lists have a single node.
    /// </summary>
    sealed record Entry(WeakReference<Delegate> Reference, Entry? Next);

    const int MinSweepSize = 64;

    static readonly Dictionary<(nint Hash, Type Type), Entry> entries = [];
    static int nextSweep = MinSweepSize;

    public static void Clear() => entries.Clear();

    public static Delegate GetDelegate(Type type, BorrowedRef function)
    {
        var key = (Hash(function), type);
        for (Entry? entry = entries.GetValueOrDefault(key); entry is not null; entry = entry.Next)
            if (
                entry.Reference.TryGetTarget(out Delegate? existing)
                && existing.Target is DelegateFunction { IsAlive: true } target
                && AreEqual(target.Ref, function)
            )
            {
                target.IsShared = true;
                return existing;
            }
        Delegate created = DelegateFactory.CreateDelegate(type, new DelegateFunction(function));
        if (entries.Count >= nextSweep)
            Sweep();
        entries[key] = new(new(created), WithoutCollected(entries.GetValueOrDefault(key)));
        return created;
    }

    /// <summary>Removes the entries of delegates that were garbage-collected.</summary>
    static void Sweep()
    {
        foreach (var (key, entry) in entries)
            if (WithoutCollected(entry) is null)
                entries.Remove(key);
        nextSweep = Math.Max(MinSweepSize, entries.Count * 2);
    }

    static Entry? WithoutCollected(Entry? entry) =>
        entry is null ? null
        : entry.Reference.TryGetTarget(out _) ? entry with { Next = WithoutCollected(entry.Next) }
        : WithoutCollected(entry.Next);

    /// <summary>
    /// Returns the hash of a function. Instances of script classes without a hash, such as dataclasses, are identified by their
    /// address, because their equality can change. All other unhashable objects, such as methods of lists in older interpreters,
    /// share one hash and are compared individually.
    /// </summary>
    static nint Hash(BorrowedRef function)
    {
        nint hash = CPython.PyObject_Hash(function);
        if (hash != -1)
            return hash;
        CPython.PyErr_Clear();
        return TypeChecks.Is(function, TypeFlags.Heap) ? function.Pointer : 0;
    }

    static bool AreEqual(BorrowedRef a, BorrowedRef b)
    {
        int result = CPython.PyObject_RichCompareBool(a, b, PyComparison.Equal);
        if (result < 0)
            CPython.PyErr_Clear();
        return result > 0;
    }
}

/// <summary>
/// The script function that a cached delegate calls. All objects to which the function was passed share the delegate.
/// </summary>
sealed class DelegateFunction(BorrowedRef function) : PyObject(function)
{
    /// <summary>Gets or sets whether the delegate may have been passed to several objects.</summary>
    public bool IsShared { get; set; }
}
