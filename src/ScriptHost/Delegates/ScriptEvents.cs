using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Implements <c>obj.Event += f</c> for events of exported classes: the script first reads the event as an
/// <see cref="EventObject"/> and then assigns the changed object to the event.
/// </summary>
public static class ScriptEvents
{
    public static NewRef Open<T>()
        where T : Delegate => Proxies.ToPython(new EventObject(typeof(T)));

    /// <summary>
    /// Reads the function that a script assigns to an event. Returns true if it must be added and false if it must be removed.
    /// </summary>
    /// <param name="type">The C# name of the event's type.</param>
    /// <param name="name">The full name of the event.</param>
    public static bool Read<T>(BorrowedRef value, string type, string name, out T function)
        where T : Delegate
    {
        if (Proxies.Target(value) is not EventObject eventObject)
            throw ScriptErrors.InvalidUse($"{type} argument expected, got '{TypeNames.Of(value)}'", GetUsageHint(name));
        if (eventObject.TypeValue != typeof(T))
            throw new ArgumentException($"event delegate += value; the value type is not match: {name}");
        if (eventObject.Func is null)
            throw new ArgumentException(GetUsageHint(name));
        function = (T)eventObject.Func;
        return eventObject.Op == EventObject.Added;
    }

    static string GetUsageHint(string name)
    {
        string shortName = name[(name.LastIndexOf('.') + 1)..];
        return $"use like this: obj.{shortName} += pyfunction or obj.{shortName} -= pyfunction";
    }
}
