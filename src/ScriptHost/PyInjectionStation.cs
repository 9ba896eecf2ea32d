using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace PyInjection;

/// <summary>
/// Replaces methods of the client with script functions. <c>PyInjectionStation.CacheInjectFunction(13, f)</c> assigns a function
/// to the slot of a method, and None restores the original method. The number of each slot is in the source of its method, in the
/// call of HotFix.Replaces.
/// </summary>
[ScriptApi]
public static class PyInjectionStation
{
    static PyInjectionStation() => Debug.Log($"[VAzavizInjection] PyInjectionStation cacheSize({HotFix.Slots.Length})");

    /// <summary>Returns the function in a slot, or None if the slot is empty.</summary>
    public static PyObject? GetInjectionFunction(int index) => HotFix.Slots[index];

    /// <summary>
    /// Assigns a function to a slot, or clears the slot with None. The function replaces the method from its next call on.
    /// Numbers above the last slot are ignored.
    /// </summary>
    public static void CacheInjectFunction(int index, PyObject? func)
    {
        if (index < HotFix.Slots.Length)
            HotFix.Slots[index] = func;
    }

    /// <summary>Restores all original methods.</summary>
    public static void Clear() => HotFix.Clear();
}
