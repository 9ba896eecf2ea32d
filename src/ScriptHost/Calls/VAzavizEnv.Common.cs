using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

// Calls with any number of arguments, including keyword arguments, whose types are only known at run time.
public static partial class VAzavizEnv
{
    public static void PyCallCommon(string module, string method, object?[] args, Dictionary<string, object?>? kwargs = null)
    {
        if (!CheckEnv())
            return;
        using NewRef function = VAzaviz.FindFunction(module, method, nameof(VAzaviz.PyRunNoRet));
        Call(function.Borrow(), args, kwargs).Dispose();
    }

    public static R PyInvokeCommon<R>(string module, string method, object?[] args, Dictionary<string, object?>? kwargs = null)
    {
        if (!CheckInvoke())
            return default!;
        using NewRef function = VAzaviz.FindFunction(module, method);
        return ReadResult<R>(Call(function.Borrow(), args, kwargs), module, method);
    }

    public static void PyObjectCallCommon(this PyObject callable, object?[] args, Dictionary<string, object?>? kwargs = null)
    {
        if (CheckEnv() && callable.IsAlive)
            Call(callable.Ref, args, kwargs).Dispose();
    }

    public static R PyObjectInvokeCommon<R>(this PyObject callable, object?[] args, Dictionary<string, object?>? kwargs = null) =>
        CheckInvoke() && callable.IsAlive ? ReadResult<R>(Call(callable.Ref, args, kwargs), callable) : default!;

    static NewRef Call(BorrowedRef callable, object?[] args, Dictionary<string, object?>? kwargs)
    {
        if (callable.IsNull)
            return default;
        using NewRef tuple = PyError.Check(CPython.PyTuple_New(args.Length));
        for (int i = 0; i < args.Length; i++)
            CPython.PyTuple_SetItem(tuple.Borrow(), i, ConvertArgument(args[i], i).Steal());
        using NewRef keywords = kwargs is null ? default : CreateKeywords(kwargs);
        NewRef result = CPython.PyObject_Call(callable, tuple.Borrow(), keywords.Borrow());
        if (result.IsNull)
            PyError.TakePending().Show();
        return result;
    }

    static NewRef CreateKeywords(Dictionary<string, object?> values)
    {
        NewRef dict = PyError.Check(CPython.PyDict_New());
        try
        {
            foreach (var (name, value) in values)
            {
                using NewRef key = ToPython.Value(name);
                using NewRef item = ConvertArgument(value, key: name);
                PyError.Check(CPython.PyDict_SetItem(dict.Borrow(), key.Borrow(), item.Borrow()));
            }
            return dict;
        }
        catch
        {
            dict.Dispose();
            throw;
        }
    }

    /// <param name="index">The index of the argument, for error messages.</param>
    /// <param name="key">The name of a keyword argument, or null for a positional argument.</param>
    static NewRef ConvertArgument(object? value, int index = 0, string? key = null)
    {
        try
        {
            return TypeTraits<object?>.From(value);
        }
        catch (Exception e)
        {
            string description = key is null
                ? $"PyAppendArg num:{index}"
                : FormattableString.Invariant($"PySetKwarg key:{key} type:string value:{value}");
            throw new ArgumentException($"{description} type:Object is error!", e);
        }
    }
}
