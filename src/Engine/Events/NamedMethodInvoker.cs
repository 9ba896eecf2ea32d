using System.Collections.Concurrent;
using System.Globalization;
using System.Reflection;

namespace Engine.Events;

/// <summary>Calls methods by name for stored listeners, animation clips and messages. Private methods are included.</summary>
static class NamedMethodInvoker
{
    static readonly ConcurrentDictionary<(Type, string), MethodInfo[]> cache = new();

    /// <summary>
    /// Calls the method that accepts the argument, or else the method without parameters. Returns false if there is neither.
    /// Exceptions of the method are passed on unwrapped.
    /// </summary>
    internal static bool Call(object target, string name, object? argument)
    {
        MethodInfo[] methods = cache.GetOrAdd((target.GetType(), name), static key => FindMethods(key.Item1, key.Item2));
        foreach (MethodInfo method in methods)
        {
            ParameterInfo[] parameters = method.GetParameters();
            if (parameters.Length == 0)
                return Call(method, target, []);
            if (argument is not null && ConvertArgument(argument, parameters[0].ParameterType) is { } convertedArgument)
                return Call(method, target, [convertedArgument]);
        }
        return false;
    }

    static bool Call(MethodInfo method, object target, object[] arguments)
    {
        method.Invoke(target, BindingFlags.DoNotWrapExceptions, null, arguments, null);
        return true;
    }

    /// <summary>Returns the methods with at most one parameter. Methods with a parameter come first.</summary>
    static MethodInfo[] FindMethods(Type type, string name)
    {
        const BindingFlags DeclaredMembers =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        var methods = new List<MethodInfo>();
        for (var current = type; current is not null; current = current.BaseType)
            methods.AddRange(current.GetMethods(DeclaredMembers).Where(m => m.Name == name && m.GetParameters().Length <= 1));
        return [.. methods.OrderByDescending(m => m.GetParameters().Length)];
    }

    /// <summary>
    /// Converts the argument to the type of the parameter, or returns null if that is not possible. Numbers can be converted to
    /// other numeric types, and components and scene objects to each other.
    /// </summary>
    static object? ConvertArgument(object argument, Type parameterType)
    {
        if (parameterType.IsInstanceOfType(argument))
            return argument;
        if (argument is Object o)
            return o.As(parameterType);
        if (
            argument is not (int or long or float or double)
            || !parameterType.IsPrimitive
            || parameterType == typeof(bool)
            || parameterType == typeof(char)
        )
            return null;
        return Convert.ChangeType(argument, parameterType, CultureInfo.InvariantCulture);
    }
}
