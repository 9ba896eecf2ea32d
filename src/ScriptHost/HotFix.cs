using System.Runtime.CompilerServices;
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
/// function is there. Main thread only.
/// </summary>
public static class HotFix
{
    /// <summary>The script functions by their slots.</summary>
    internal static readonly PyObject?[] Slots = new PyObject?[903];

    /// <summary>Gives all methods their own bodies back.</summary>
    internal static void Clear()
    {
        foreach (ref PyObject? slot in Slots.AsSpan())
            PyObject.Replace(ref slot, null);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces(int slot) => Slots[slot] is { } function && Run(function);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A>(int slot, A a) => Slots[slot] is { } function && Run(function, a);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B>(int slot, A a, B b) => Slots[slot] is { } function && Run(function, a, b);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C>(int slot, A a, B b, C c) => Slots[slot] is { } function && Run(function, a, b, c);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D>(int slot, A a, B b, C c, D d) =>
        Slots[slot] is { } function && Run(function, a, b, c, d);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D, E>(int slot, A a, B b, C c, D d, E e) =>
        Slots[slot] is { } function && Run(function, a, b, c, d, e);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D, E, F>(int slot, A a, B b, C c, D d, E e, F f) =>
        Slots[slot] is { } function && Run(function, a, b, c, d, e, f);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D, E, F, G>(int slot, A a, B b, C c, D d, E e, F f, G g) =>
        Slots[slot] is { } function && Run(function, a, b, c, d, e, f, g);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D, E, F, G, H>(int slot, A a, B b, C c, D d, E e, F f, G g, H h) =>
        Slots[slot] is { } function && Run(function, a, b, c, d, e, f, g, h);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R>(int slot, out R result)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A>(int slot, out R result, A a)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, a);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B>(int slot, out R result, A a, B b)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, a, b);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C>(int slot, out R result, A a, B b, C c)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, a, b, c);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D>(int slot, out R result, A a, B b, C c, D d)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, a, b, c, d);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D, E>(int slot, out R result, A a, B b, C c, D d, E e)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, a, b, c, d, e);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D, E, F>(int slot, out R result, A a, B b, C c, D d, E e, F f)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, a, b, c, d, e, f);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D, E, F, G>(int slot, out R result, A a, B b, C c, D d, E e, F f, G g)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, a, b, c, d, e, f, g);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D, E, F, G, H>(int slot, out R result, A a, B b, C c, D d, E e, F f, G g, H h)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, a, b, c, d, e, f, g, h);
    }

    static bool Run(PyObject function)
    {
        function.PyObjectCall();
        return true;
    }

    static bool Run<A>(PyObject function, A a)
    {
        function.PyObjectCall(a);
        return true;
    }

    static bool Run<A, B>(PyObject function, A a, B b)
    {
        function.PyObjectCall(a, b);
        return true;
    }

    static bool Run<A, B, C>(PyObject function, A a, B b, C c)
    {
        function.PyObjectCall(a, b, c);
        return true;
    }

    static bool Run<A, B, C, D>(PyObject function, A a, B b, C c, D d)
    {
        function.PyObjectCall(a, b, c, d);
        return true;
    }

    static bool Run<A, B, C, D, E>(PyObject function, A a, B b, C c, D d, E e)
    {
        function.PyObjectCall(a, b, c, d, e);
        return true;
    }

    static bool Run<A, B, C, D, E, F>(PyObject function, A a, B b, C c, D d, E e, F f)
    {
        function.PyObjectCall(a, b, c, d, e, f);
        return true;
    }

    static bool Run<A, B, C, D, E, F, G>(PyObject function, A a, B b, C c, D d, E e, F f, G g)
    {
        function.PyObjectCall(a, b, c, d, e, f, g);
        return true;
    }

    static bool Run<A, B, C, D, E, F, G, H>(PyObject function, A a, B b, C c, D d, E e, F f, G g, H h)
    {
        function.PyObjectCall(a, b, c, d, e, f, g, h);
        return true;
    }

    static bool Run<R>(PyObject function, out R result)
    {
        result = function.PyObjectInvoke<R>();
        return true;
    }

    static bool Run<R, A>(PyObject function, out R result, A a)
    {
        result = function.PyObjectInvoke<A, R>(a);
        return true;
    }

    static bool Run<R, A, B>(PyObject function, out R result, A a, B b)
    {
        result = function.PyObjectInvoke<A, B, R>(a, b);
        return true;
    }

    static bool Run<R, A, B, C>(PyObject function, out R result, A a, B b, C c)
    {
        result = function.PyObjectInvoke<A, B, C, R>(a, b, c);
        return true;
    }

    static bool Run<R, A, B, C, D>(PyObject function, out R result, A a, B b, C c, D d)
    {
        result = function.PyObjectInvoke<A, B, C, D, R>(a, b, c, d);
        return true;
    }

    static bool Run<R, A, B, C, D, E>(PyObject function, out R result, A a, B b, C c, D d, E e)
    {
        result = function.PyObjectInvoke<A, B, C, D, E, R>(a, b, c, d, e);
        return true;
    }

    static bool Run<R, A, B, C, D, E, F>(PyObject function, out R result, A a, B b, C c, D d, E e, F f)
    {
        result = function.PyObjectInvoke<A, B, C, D, E, F, R>(a, b, c, d, e, f);
        return true;
    }

    static bool Run<R, A, B, C, D, E, F, G>(PyObject function, out R result, A a, B b, C c, D d, E e, F f, G g)
    {
        result = function.PyObjectInvoke<A, B, C, D, E, F, G, R>(a, b, c, d, e, f, g);
        return true;
    }

    static bool Run<R, A, B, C, D, E, F, G, H>(PyObject function, out R result, A a, B b, C c, D d, E e, F f, G g, H h)
    {
        result = function.PyObjectInvoke<A, B, C, D, E, F, G, H, R>(a, b, c, d, e, f, g, h);
        return true;
    }
}
