using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

// The conversion of arguments and results for all calls from C# to scripts.
public static partial class VAzavizEnv
{
    /// <summary>
    /// The error of the first argument of the current call that could not be converted. It is thrown after all arguments have
    /// been processed, because the converted arguments must be released.
    /// </summary>
    static Exception? conversionError;

    /// <summary>
    /// Converts an argument to a Python value. Primitive types need no error handling, because their conversion cannot fail.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static PyValue Arg<T>(T value) => typeof(T).IsPrimitive ? PyValue.Of(TypeTraits<T>.From(value)) : TryConvert(value);

    static PyValue TryConvert<T>(T value)
    {
        try
        {
            return PyValue.Of(TypeTraits<T>.From(value));
        }
        catch (Exception e)
        {
            conversionError ??= new ArgumentException($"type:{typeof(T).Name} is error!", e);
            return default;
        }
    }

    /// <summary>
    /// Calls a function and releases the arguments. Throws an exception if an argument could not be converted. Returns null if
    /// the function raises an exception, which is logged, or if <paramref name="callable"/> was released.
    /// </summary>
    static NewRef Call(PyObject callable, ReadOnlySpan<PyValue> arguments)
    {
        if (conversionError is not null)
            throw CreateConversionError(arguments);
        if (callable.IsAlive)
            return Call(callable.Ref, arguments);
        ReleaseAll(arguments);
        return default;
    }

    static void CallAndIgnoreResult(string module, string method, ReadOnlySpan<PyValue> arguments) =>
        Call(module, method, arguments, nameof(VAzaviz.PyRunNoRet)).Dispose();

    /// <param name="caller">The name of the calling method, which the log contains if the module does not exist.</param>
    static NewRef Call(string module, string method, ReadOnlySpan<PyValue> arguments, string caller = nameof(VAzaviz.PyRun))
    {
        if (conversionError is not null)
            throw CreateConversionError(arguments);
        using NewRef function = VAzaviz.FindFunction(module, method, caller);
        if (!function.IsNull)
            return Call(function.Borrow(), arguments);
        ReleaseAll(arguments);
        return default;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static NewRef Call(BorrowedRef callable, ReadOnlySpan<PyValue> arguments)
    {
        NewRef result = Interpreter.Binding.PyCall.TryCall(callable, arguments);
        if (result.IsNull)
            PyError.TakePending().Show();
        return result;
    }

    static ArgumentException CreateConversionError(ReadOnlySpan<PyValue> arguments)
    {
        int index = 0;
        while (!arguments[index].IsNull)
            index++;
        ReleaseAll(arguments);
        Exception error = conversionError!;
        conversionError = null;
        return new($"PyAppendArg num:{index} {error.Message}", error.InnerException);
    }

    static void ReleaseAll(ReadOnlySpan<PyValue> arguments)
    {
        foreach (PyValue argument in arguments)
            argument.Detach().Dispose();
    }

    /// <param name="target">The function that returned the result, or the name of its module.</param>
    /// <param name="method">The name of the function if <paramref name="target"/> is a module name, otherwise null.</param>
    static R ReadResult<R>(NewRef result, object target, string? method = null)
    {
        using (result)
        {
            if (result.IsNull)
                return default!;
            if (result.Borrow() == Builtins.None)
                return TypeTraits<R>.NoneValue;
            try
            {
                return TypeTraits<R>.As(result.Borrow());
            }
            catch (Exception e) when (IsConversionError(e))
            {
                string function = target is PyObject callable ? Describe(callable) : $"{target}.{method}";
                LogConversionError(function, e);
                return default!;
            }
        }
    }

    static bool IsConversionError(Exception exception) => exception is PyTypeMismatchException or PyError or InvalidCastException;

    static void LogConversionError(string function, Exception exception)
    {
        (exception as PyError)?.Dispose();
        ScriptErrors.LogWarning($"The return value of {function} cannot be used: {exception.Message}");
    }

    /// <summary>
    /// Returns the name of a function and, if it replaces a method of the client, the number of the method's slot.
    /// </summary>
    static string Describe(PyObject callable)
    {
        using var builtins = PyObject.Import("builtins");
        using PyObject module = builtins.CallMethod<PyObject>("getattr", callable, "__module__", "?");
        using PyObject name = builtins.CallMethod<PyObject>("getattr", callable, "__qualname__", TypeNames.Of(callable.Ref));
        return HotFix.FindSlot(callable) is >= 0 and var slot ? $"{module}.{name} in slot {slot}" : $"{module}.{name}";
    }
}
