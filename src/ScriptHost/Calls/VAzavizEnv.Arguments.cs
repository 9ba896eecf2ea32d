using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

// How arguments and results of all calls into scripts cross.
public static partial class VAzavizEnv
{
    /// <summary>
    /// Why an argument of the present call has no way to scripts. It is thrown when all arguments are there, since those that
    /// did cross have to be released.
    /// </summary>
    static Exception? stray;

    /// <summary>Numbers always have a way.</summary>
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
            stray ??= new ArgumentException($"type:{typeof(T).Name} is error!", e);
            return default;
        }
    }

    /// <summary>Null when the function raised, which is shown, or cannot be called any more.</summary>
    static NewRef Call(PyObject callable, ReadOnlySpan<PyValue> arguments)
    {
        if (stray is not null)
            throw Refuse(arguments);
        if (callable.IsAlive)
            return Call(callable.Ref, arguments);
        Release(arguments);
        return default;
    }

    static void Run(string module, string method, ReadOnlySpan<PyValue> arguments) =>
        Call(module, method, arguments, nameof(VAzaviz.PyRunNoRet)).Dispose();

    /// <param name="caller">What the log names when there is no such module.</param>
    static NewRef Call(string module, string method, ReadOnlySpan<PyValue> arguments, string caller = nameof(VAzaviz.PyRun))
    {
        if (stray is not null)
            throw Refuse(arguments);
        using NewRef function = VAzaviz.FindFunction(module, method, caller);
        if (!function.IsNull)
            return Call(function.Borrow(), arguments);
        Release(arguments);
        return default;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static NewRef Call(BorrowedRef callable, ReadOnlySpan<PyValue> arguments)
    {
        NewRef result = Interpreter.Binding.PyCall.Raw(callable, arguments);
        if (result.IsNull)
            PyError.TakePending().Show();
        return result;
    }

    static ArgumentException Refuse(ReadOnlySpan<PyValue> arguments)
    {
        int number = 0;
        while (!arguments[number].IsNull)
            number++;
        Release(arguments);
        Exception reason = stray!;
        stray = null;
        return new($"PyAppendArg num:{number} {reason.Message}", reason.InnerException);
    }

    static void Release(ReadOnlySpan<PyValue> arguments)
    {
        foreach (PyValue argument in arguments)
            argument.Take().Dispose();
    }

    /// <param name="target">The handle of the function that returned it, or the name of its module.</param>
    /// <param name="method">The name of the module's function.</param>
    static R Result<R>(NewRef result, object target, string? method = null)
    {
        using (result)
        {
            if (result.IsNull)
                return default!;
            if (result.Borrow() == Known.None)
                return TypeTraits<R>.OfNone;
            try
            {
                return TypeTraits<R>.As(result.Borrow());
            }
            catch (Exception e) when (IsMisfit(e))
            {
                string function = target is PyObject callable ? Describe(callable) : $"{target}.{method}";
                TellMisfit(function, e);
                return default!;
            }
        }
    }

    static bool IsMisfit(Exception fault) => fault is PyMisfit or PyError or InvalidCastException;

    static void TellMisfit(string function, Exception fault)
    {
        (fault as PyError)?.Dispose();
        ScriptErrors.Tell($"The client cannot use what {function} returned: {fault.Message}");
    }

    /// <summary>A function's name and, when it stands in for a method of the client, the slot of that.</summary>
    static string Describe(PyObject callable)
    {
        using var builtins = PyObject.Import("builtins");
        using PyObject module = builtins.CallMethod<PyObject>("getattr", callable, "__module__", "?");
        using PyObject name = builtins.CallMethod<PyObject>("getattr", callable, "__qualname__", TypeNames.Of(callable.Ref));
        return HotFix.SlotOf(callable) is >= 0 and var slot ? $"{module}.{name} in slot {slot}" : $"{module}.{name}";
    }
}
