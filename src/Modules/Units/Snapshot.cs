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
    /// <param name="copyValues">Copies the values that the description needs.</param>
    public static PyValue DescribeAll<T, TValues>(
        ICollection<T> items,
        Func<T, TValues> copyValues,
        Func<TValues, PyValue> describe
    )
    {
        TValues[] values = ArrayPool<TValues>.Shared.Rent(items.Count);
        int count = 0;
        foreach (T item in items)
            values[count++] = copyValues(item);
        var list = PyValue.List();
        for (int i = 0; i < count; i++)
            list.Add(describe(values[i]));
        ArrayPool<TValues>.Shared.Return(values, RuntimeHelpers.IsReferenceOrContainsReferences<TValues>());
        return list;
    }

    /// <summary>
    /// Returns a Python list with a description of each event and clears the list of events. Events that scripts cause in the
    /// meantime stay in the list.
    /// </summary>
    public static PyValue Drain<T>(List<T> events, Func<T, PyValue> describe)
    {
        T[] copy = ArrayPool<T>.Shared.Rent(events.Count);
        int count = events.Count;
        events.CopyTo(copy);
        events.Clear();
        var list = PyValue.List();
        for (int i = 0; i < count; i++)
            list.Add(describe(copy[i]));
        ArrayPool<T>.Shared.Return(copy, RuntimeHelpers.IsReferenceOrContainsReferences<T>());
        return list;
    }
}
