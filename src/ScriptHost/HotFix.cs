using System.Runtime.CompilerServices;

namespace ScriptHost;

/// <summary>What stands in a slot: a script function that runs in place of a hooked method's own body.</summary>
public interface IHotFixFunction
{
    void Call(object?[] arguments);

    /// <summary>Calls the function and converts what it returns; the type's default value when the function fails.</summary>
    TResult Call<TResult>(object?[] arguments);
}

/// <summary>
/// Lets scripts replace methods while the game runs. Each hooked method owns one slot, whose number scripts rely on, and
/// asks it in its first line, handing over the instance (if it has one) and its arguments:
/// <code>
/// if (HotFix.Replaces(16)) return;
/// if (HotFix.Replaces(13, out string result, this)) return result;
/// </code>
/// An empty slot costs one array read: the test is inlined into the hooked method, and the arguments are generic so that
/// nothing is boxed before a function is there. Main thread only.
/// </summary>
public static class HotFix
{
    /// <summary>The slots by number. The script host fills and empties them.</summary>
    public static readonly IHotFixFunction?[] Slots = new IHotFixFunction?[903];

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces(int slot) => Slots[slot] is { } function && Run(function, []);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A>(int slot, A a) => Slots[slot] is { } function && Run(function, [a]);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B>(int slot, A a, B b) => Slots[slot] is { } function && Run(function, [a, b]);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C>(int slot, A a, B b, C c) => Slots[slot] is { } function && Run(function, [a, b, c]);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D>(int slot, A a, B b, C c, D d) =>
        Slots[slot] is { } function && Run(function, [a, b, c, d]);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D, E>(int slot, A a, B b, C c, D d, E e) =>
        Slots[slot] is { } function && Run(function, [a, b, c, d, e]);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D, E, F>(int slot, A a, B b, C c, D d, E e, F f) =>
        Slots[slot] is { } function && Run(function, [a, b, c, d, e, f]);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D, E, F, G>(int slot, A a, B b, C c, D d, E e, F f, G g) =>
        Slots[slot] is { } function && Run(function, [a, b, c, d, e, f, g]);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<A, B, C, D, E, F, G, H>(int slot, A a, B b, C c, D d, E e, F f, G g, H h) =>
        Slots[slot] is { } function && Run(function, [a, b, c, d, e, f, g, h]);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R>(int slot, out R result)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, []);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A>(int slot, out R result, A a)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, [a]);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B>(int slot, out R result, A a, B b)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, [a, b]);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C>(int slot, out R result, A a, B b, C c)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, [a, b, c]);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D>(int slot, out R result, A a, B b, C c, D d)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, [a, b, c, d]);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D, E>(int slot, out R result, A a, B b, C c, D d, E e)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, [a, b, c, d, e]);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D, E, F>(int slot, out R result, A a, B b, C c, D d, E e, F f)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, [a, b, c, d, e, f]);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D, E, F, G>(int slot, out R result, A a, B b, C c, D d, E e, F f, G g)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, [a, b, c, d, e, f, g]);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Replaces<R, A, B, C, D, E, F, G, H>(int slot, out R result, A a, B b, C c, D d, E e, F f, G g, H h)
    {
        result = default!;
        return Slots[slot] is { } function && Run(function, out result, [a, b, c, d, e, f, g, h]);
    }

    static bool Run(IHotFixFunction function, object?[] arguments)
    {
        function.Call(arguments);
        return true;
    }

    static bool Run<R>(IHotFixFunction function, out R result, object?[] arguments)
    {
        result = function.Call<R>(arguments);
        return true;
    }
}
