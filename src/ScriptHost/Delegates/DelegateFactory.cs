using System.Reflection;
using Interpreter.Binding;

namespace ScriptHost;

/// <summary>
/// Creates C# delegates that call a script function. A delegate refers to the overload of <c>PyObjectCall</c>,
/// <c>PyObjectInvoke</c> or <c>PyObjectInvokeOut</c> in <see cref="VAzavizEnv"/> that matches its type, and keeps the function
/// alive.
/// </summary>
static class DelegateFactory
{
    static readonly Dictionary<Type, MethodInfo> methods = [];

    public static Delegate CreateDelegate(Type type, PyObject function)
    {
        if (!methods.TryGetValue(type, out MethodInfo? method))
            methods.Add(type, method = FindMethod(type));
        return method.CreateDelegate(type, function);
    }

    static MethodInfo FindMethod(Type type)
    {
        MethodInfo signature = type.GetMethod("Invoke")!;
        ParameterInfo[] parameters = signature.GetParameters();
        Type[] types =
        [
            .. parameters.Select(parameter =>
                parameter.IsOut ? parameter.ParameterType.GetElementType()! : parameter.ParameterType
            ),
        ];
        bool hasResult = signature.ReturnType != typeof(void);
        if (hasResult)
            types = [.. types, signature.ReturnType];
        string name =
            parameters is [{ IsOut: true }, ..] ? nameof(VAzavizEnv.PyObjectInvokeOut)
            : hasResult ? nameof(VAzavizEnv.PyObjectInvoke)
            : nameof(VAzavizEnv.PyObjectCall);
        MethodInfo method =
            typeof(VAzavizEnv)
                .GetMethods()
                .FirstOrDefault(method => method.Name == name && method.GetGenericArguments().Length == types.Length)
            ?? throw new NotSupportedException($"Delegate({type.Name}) is not register");
        return types.Length == 0 ? method : method.MakeGenericMethod(types);
    }
}
