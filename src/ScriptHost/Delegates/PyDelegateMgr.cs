using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Gives the same delegate for the same script function and delegate type for as long as C# keeps it, so that a function that
/// was added to an event can be removed again. Functions are the same when scripts find them equal: a bound method is a new
/// object each time it is named.
/// </summary>
static class PyDelegateMgr
{
    /// <summary>Delegates whose functions have the same hash, nearly always one.</summary>
    sealed record Entry(WeakReference<Delegate> Made, Entry? Next);

    const int FewEntries = 64;

    static readonly Dictionary<(nint Hash, Type Type), Entry> entries = [];
    static int nextSweep = FewEntries;

    public static void Clear() => entries.Clear();

    public static Delegate GetDelegate(Type type, BorrowedRef function)
    {
        var key = (Hash(function), type);
        for (Entry? entry = entries.GetValueOrDefault(key); entry is not null; entry = entry.Next)
            if (
                entry.Made.TryGetTarget(out Delegate? known)
                && known.Target is GivenFunction { IsAlive: true } given
                && AreEqual(given.Ref, function)
            )
            {
                given.IsShared = true;
                return known;
            }
        Delegate made = DelegateFactory.CreateDelegate(type, new GivenFunction(function));
        if (entries.Count >= nextSweep)
            Sweep();
        entries[key] = new(new(made), Living(entries.GetValueOrDefault(key)));
        return made;
    }

    /// <summary>Drops the entries of delegates that C# has let go.</summary>
    static void Sweep()
    {
        foreach (var (key, entry) in entries)
            if (Living(entry) is null)
                entries.Remove(key);
        nextSweep = Math.Max(FewEntries, entries.Count * 2);
    }

    static Entry? Living(Entry? entry) =>
        entry is null ? null
        : entry.Made.TryGetTarget(out _) ? entry with { Next = Living(entry.Next) }
        : Living(entry.Next);

    /// <summary>
    /// Objects of a script's own class that have no hash, such as dataclasses, may be equal now and not for long: each is the same as
    /// itself only. What else has none, as the methods of a list in older interpreters, is all looked through.
    /// </summary>
    static nint Hash(BorrowedRef function)
    {
        nint hash = CPython.PyObject_Hash(function);
        if (hash != -1)
            return hash;
        CPython.PyErr_Clear();
        return Kinds.Is(function, TypeFlags.Heap) ? function.Pointer : 0;
    }

    static bool AreEqual(BorrowedRef a, BorrowedRef b)
    {
        int result = CPython.PyObject_RichCompareBool(a, b, PyComparison.Equal);
        if (result < 0)
            CPython.PyErr_Clear();
        return result > 0;
    }
}

/// <summary>The script function behind a delegate that is the same for all who are given it.</summary>
sealed class GivenFunction(BorrowedRef function) : PyObject(function)
{
    /// <summary>More than one may have been given it.</summary>
    public bool IsShared { get; set; }
}
