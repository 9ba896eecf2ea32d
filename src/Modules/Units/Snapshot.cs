using System.Buffers;
using System.Runtime.CompilerServices;
using Interpreter.Binding;

namespace Modules.Units;

/// <summary>
/// Converts lists of objects to Python. Creating Python objects can start a garbage collection, which can run scripts that change
/// the objects. Therefore all values are copied before the first Python object is created.
/// </summary>
static class Snapshot
{
    /// <summary>Returns a Python list with a description of each object.</summary>
    /// <param name="note">Copies the values that the description needs.</param>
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

    /// <summary>
    /// Returns a Python list with a description of each event and clears the list of events. Events that scripts cause in the
    /// meantime stay in the list.
    /// </summary>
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
