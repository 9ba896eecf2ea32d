using System.Runtime.CompilerServices;
using Engine;
using Interpreter.Binding;

namespace ScriptHost;

/// <summary>
/// Lets scripts replace methods while the game runs. Each hooked method owns one slot, whose number scripts rely on, and
/// asks it in its first line, handing over the instance (if it has one) and its arguments:
/// <code>
/// if (HotFix.Replaces(16)) return;
/// if (HotFix.Replaces(13, out string result, this)) return result;
/// </code>
/// An empty slot costs one array read: the test is inlined into the hooked method, and nothing is converted before a
/// function is there. Scripts run on the main thread, so on any other one all methods have their own bodies.
/// </summary>
public static partial class HotFix
{
    /// <summary>The script functions by their slots. One that is taken out may be running, so its handle lets go by itself.</summary>
    internal static readonly PyObject?[] Slots = new PyObject?[903];

    /// <summary>For what is only worth preparing when a script has replaced the method.</summary>
    public static bool IsReplaced(int slot) => Slots[slot] is not null;

    /// <summary>Gives all methods their own bodies back.</summary>
    internal static void Clear() => Array.Clear(Slots);

    /// <summary>The slot of a function; -1 for one that replaces no method.</summary>
    internal static int SlotOf(PyObject function) => Array.IndexOf(Slots, function);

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
