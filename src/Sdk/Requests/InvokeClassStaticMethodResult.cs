using System.Reflection;
using UNBridgeLib;

/// <summary>
/// Finds classes by name in all loaded assemblies and calls their methods. Used for services that some builds do not contain.
/// </summary>
/// <remarks>The public methods are part of the published interface. Keep them, even if they have no caller.</remarks>
public sealed class InvokeClassStaticMethodResult
{
    static readonly Dictionary<string, Type> arrCacheType = [];

    public string? Namespace;
    public string? Class;
    public string? Method;
    public object? Return;

    /// <summary>Whether the method has no return value.</summary>
    public bool Void;
    public Exception? Exception;

    public static bool existClass(string className) => FindType(className, "class exist:") is not null;

    public static Assembly? getAssemblyOfClass(string className) => FindType(className, "class exist:")?.Assembly;

    /// <summary>
    /// Calls a method or the getter of a property. Returns an array with one result, or an empty array if the class or method
    /// does not exist.
    /// </summary>
    public static InvokeClassStaticMethodResult[] InvokeMethod(
        string className,
        object? obj,
        string methodName,
        Type[]? argsType,
        bool throwExceptions,
        params object?[] parameters
    )
    {
        if (FindType(className, "find class:") is not { } type)
        {
            LogUtils.E("not find class:" + className);
            return [];
        }
        MethodInfo? method =
            (argsType is null ? type.GetMethod(methodName) : type.GetMethod(methodName, argsType))
            ?? type.GetProperty(methodName)?.GetGetMethod();
        if (method is null || !method.IsStatic && obj is null)
        {
            LogUtils.E("invoke method failed:" + methodName);
            return [];
        }
        var result = new InvokeClassStaticMethodResult
        {
            Namespace = type.Namespace,
            Class = type.Name,
            Method = method.Name,
            Void = method.ReturnType == typeof(void),
        };
        try
        {
            result.Return = method.Invoke(method.IsStatic ? null : obj, BindingFlags.DoNotWrapExceptions, null, parameters, null);
        }
        catch (Exception exception) when (!throwExceptions)
        {
            result.Exception = exception;
        }
        return [result];
    }

    static Type? FindType(string className, string logPrefix)
    {
        if (arrCacheType.TryGetValue(className, out Type? cachedType))
            return cachedType;
        Type? foundType = AppDomain
            .CurrentDomain.GetAssemblies()
            .Select(assembly => assembly.GetType(className))
            .FirstOrDefault(type => type is { IsClass: true });
        if (foundType is null)
            return null;
        LogUtils.D(logPrefix + className);
        return arrCacheType[className] = foundType;
    }
}
