using System.Runtime.CompilerServices;

namespace Interpreter.Binding;

/// <summary>
/// The table of C# objects that belong to Python objects, which store the index. Only used by the thread that holds the
/// interpreter lock.
/// </summary>
static class HeldObjects
{
    struct Entry
    {
        public object? Target;
        public int NextFree;
    }

    static Entry[] entries = new Entry[1024];
    static int used = 1; // index 0 means that there is no C# object
    static int free;

    static HeldObjects() => InterpreterRun.Ended += Clear;

    public static int Count { get; private set; }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static object? Get(int index) => entries[index].Target;

    public static int Add(object target)
    {
        int index = free;
        if (index != 0)
            free = entries[index].NextFree;
        else
        {
            index = used++;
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
        entry.NextFree = free;
        free = index;
        Count--;
        return target;
    }

    /// <summary>Clears the table after the interpreter has stopped, and marks the remaining objects as ended.</summary>
    static void Clear()
    {
        foreach (ref Entry entry in entries.AsSpan(0, used))
            if (entry.Target is IPyInstance left)
                left.PyLink.Ended = true;
        entries = new Entry[1024];
        (used, free, Count) = (1, 0, 0);
    }
}
