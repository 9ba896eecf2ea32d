using System.Buffers;
using System.Runtime.CompilerServices;
using Interpreter.Binding;

namespace Modules.Units;

/// <summary>
/// Answers about several things. Making Python objects can start a collection, and with it scripts that change what is being
/// asked about, so everything is taken down before the first object is made.
/// </summary>
static class Snapshot
{
    /// <summary>Tells of all things, by way of what was noted of each at first.</summary>
    /// <param name="note">Copies what will be told.</param>
    public static PyValue Tell<T, TNote>(ICollection<T> things, Func<T, TNote> note, Func<TNote, PyValue> tell)
    {
        TNote[] notes = ArrayPool<TNote>.Shared.Rent(things.Count);
        int count = 0;
        foreach (T thing in things)
            notes[count++] = note(thing);
        var list = PyValue.List();
        for (int i = 0; i < count; i++)
            list.Add(tell(notes[i]));
        ArrayPool<TNote>.Shared.Return(notes, RuntimeHelpers.IsReferenceOrContainsReferences<TNote>());
        return list;
    }

    /// <summary>Tells of all events and takes them off the list, which may get new ones meanwhile.</summary>
    public static PyValue TakeAll<T>(List<T> events, Func<T, PyValue> tell)
    {
        T[] taken = ArrayPool<T>.Shared.Rent(events.Count);
        int count = events.Count;
        events.CopyTo(taken);
        events.Clear();
        var list = PyValue.List();
        for (int i = 0; i < count; i++)
            list.Add(tell(taken[i]));
        ArrayPool<T>.Shared.Return(taken, RuntimeHelpers.IsReferenceOrContainsReferences<T>());
        return list;
    }
}
