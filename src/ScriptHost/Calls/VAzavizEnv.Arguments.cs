using Ambrix;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

// How arguments and results of all calls into scripts cross.
public static partial class VAzavizEnv
{
    /// <summary>
    /// The first argument of the present call that has no way to scripts. It is thrown when all arguments are there, since
    /// those that did cross have to be released.
    /// </summary>
    static (Type Type, Exception Reason)? stray;

    static PyValue Arg<T>(T value)
    {
        try
        {
            return PyValue.Of(TypeTraits<T>.From(value));
        }
        catch (Exception e)
        {
            stray ??= (typeof(T), e);
            return default;
        }
    }

    /// <summary>Null when the function raised or cannot be called any more.</summary>
    static NewRef Call(PyObject callable, ReadOnlySpan<PyValue> arguments)
    {
        CheckArguments(arguments);
        if (callable.IsAlive)
            return Call(callable.Ref, arguments);
        Release(arguments);
        return default;
    }

    static NewRef Call(string module, string method, ReadOnlySpan<PyValue> arguments)
    {
        CheckArguments(arguments);
        using NewRef function = VAzaviz.FindFunction(module, method);
        if (!function.IsNull)
            return Call(function.Borrow(), arguments);
        Release(arguments);
        return default;
    }

    static NewRef Call(BorrowedRef callable, ReadOnlySpan<PyValue> arguments)
    {
        try
        {
            return Interpreter.Binding.PyCall.Function(callable, arguments);
        }
        catch (PyError error)
        {
            error.Show();
            return default;
        }
    }

    static void CheckArguments(ReadOnlySpan<PyValue> arguments)
    {
        if (stray is not var (type, reason))
            return;
        stray = null;
        int number = 0;
        while (!arguments[number].IsNull)
            number++;
        Release(arguments);
        throw new ArgumentException($"PyAppendArg num:{number} type:{type.Name} is error!", reason);
    }

    static void Release(ReadOnlySpan<PyValue> arguments)
    {
        foreach (PyValue argument in arguments)
            argument.Take().Dispose();
    }

    static R Result<R>(NewRef result)
    {
        using (result)
        {
            if (result.IsNull || result.Borrow() == Known.None)
                return default!;
            try
            {
                return TypeTraits<R>.As(result.Borrow());
            }
            catch (Exception e) when (e is PyMisfit or PyError)
            {
                XLog.Error($"A script function returned no {typeof(R).Name}: {e.Message}");
                return default!;
            }
        }
    }
}
