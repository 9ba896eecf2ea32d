using System.Runtime.CompilerServices;

namespace Interpreter.Binding;

/// <summary>
/// The table of C# objects that belong to Python objects. Each Python object stores the index of its C# object. Only used by the
/// thread that holds the interpreter lock.
/// </summary>
static class ObjectTable
{
    struct Entry
    {
        public object? Target;
        public int NextFree;
    }

    static Entry[] entries = new Entry[1024];
    static int usedCount = 1; // index 0 means that there is no C# object
    static int firstFree;

    static ObjectTable() => InterpreterSession.Ended += Clear;

    public static int Count { get; private set; }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static object? Get(int index) => entries[index].Target;

    public static int Add(object target)
    {
        int index = firstFree;
        if (index != 0)
            firstFree = entries[index].NextFree;
        else
        {
            index = usedCount++;
            if (index == entries.Length)
                Array.Resize(ref entries, index * 2);
        }
        entries[index].Target = target;
        Count++;
        return index;
    }

    public static object? Remove(int index)
    {
        ref Entry entry = ref entries[index];
        object? target = entry.Target;
        if (target is null)
            return null;
        entry.Target = null;
        entry.NextFree = firstFree;
        firstFree = index;
        Count--;
        return target;
    }

    /// <summary>Clears the table after the interpreter has stopped, and marks the remaining objects as ended.</summary>
    static void Clear()
    {
        foreach (ref Entry entry in entries.AsSpan(0, usedCount))
            if (entry.Target is IPyInstance remaining)
                remaining.PyLink.HasEnded = true;
        entries = new Entry[1024];
        (usedCount, firstFree, Count) = (1, 0, 0);
    }
}
