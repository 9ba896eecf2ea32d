using System.Runtime.CompilerServices;
using Engine;
using Interpreter.Binding;

namespace ScriptHost;

/// <summary>
/// Lets scripts replace methods while the game is running. Each replaceable method has a slot with a fixed number that scripts
/// use. The first line of the method checks the slot and passes the instance, if there is one, and the arguments:
/// <code>
/// if (HotFix.Replaces(16)) return;
/// if (HotFix.Replaces(13, out string result, this)) return result;
/// </code>
/// The check of an empty slot is inlined and only costs one array access. Arguments are only converted if the slot contains a
/// function. Scripts run on the main thread, so on other threads, the methods always run their own code.
/// </summary>
public static partial class HotFix
{
    /// <summary>
    /// The script functions by slot. The handle of a removed function is not disposed, because the function may still be
    /// running.
    /// </summary>
    internal static readonly PyObject?[] Slots = new PyObject?[903];

    /// <summary>
    /// Returns whether a script has replaced the method of a slot. Callers can skip the preparation of arguments for a method
    /// that is not replaced.
    /// </summary>
    public static bool IsReplaced(int slot) => Slots[slot] is not null;

    /// <summary>Removes all functions, so that all methods run their own code again.</summary>
    internal static void Clear() => Array.Clear(Slots);

    /// <summary>Returns the slot that contains a function, or -1 if the function replaces no method.</summary>
    internal static int FindSlot(PyObject function) => Array.IndexOf(Slots, function);

    [Arities(10)]
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A>(int slot, A a) => Slots[slot] is { } function && Run(function, a);

    [Arities(10)]
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A>(int slot, out R result, A a)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, a);
    }

    [Arities(10)]
    static bool Run<A>(PyObject function, A a)
    {
        if (!MainThread.IsCurrent)
            return false;
        function.PyObjectCall(a);
        return true;
    }

    [Arities(10)]
    static bool Run<R, A>(PyObject function, out R result, A a)
    {
        result = default!;
        if (!MainThread.IsCurrent)
            return false;
        result = function.PyObjectInvoke<A, R>(a);
        return true;
    }
}
