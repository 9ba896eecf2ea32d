using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace PyInjection;

/// <summary>
/// How scripts replace methods of the client: <c>PyInjectionStation.CacheInjectFunction(13, f)</c> puts a function into the slot
/// of a method, None gives the method its own body back. See <see cref="HotFix"/>.
/// </summary>
[ScriptApi]
public static class PyInjectionStation
{
    static PyInjectionStation() => Debug.Log($"[VAzavizInjection] PyInjectionStation cacheSize({HotFix.Slots.Length})");

    /// <summary>The function in a slot, or null.</summary>
    public static PyObject? GetInjectionFunction(int index) => HotFix.Slots[index];

    /// <summary>Fills a slot. The next call of its method runs the function. A number above all slots is passed over.</summary>
    public static void CacheInjectFunction(int index, PyObject? func)
    {
        if (index < HotFix.Slots.Length)
            HotFix.Slots[index] = func;
    }

    /// <summary>Gives all methods their own bodies back.</summary>
    public static void Clear() => HotFix.Clear();
}
