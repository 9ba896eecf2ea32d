using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

// Calls with any number of arguments, and with keywords, whose types are known only at run time.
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
        return Result<R>(Call(function.Borrow(), args, kwargs));
    }

    public static void PyObjectCallCommon(this PyObject callable, object?[] args, Dictionary<string, object?>? kwargs = null)
    {
        if (CheckEnv() && callable.IsAlive)
            Call(callable.Ref, args, kwargs).Dispose();
    }

    public static R PyObjectInvokeCommon<R>(this PyObject callable, object?[] args, Dictionary<string, object?>? kwargs = null) =>
        CheckInvoke() && callable.IsAlive ? Result<R>(Call(callable.Ref, args, kwargs)) : default!;

    static NewRef Call(BorrowedRef callable, object?[] args, Dictionary<string, object?>? kwargs)
    {
        if (callable.IsNull)
            return default;
        using NewRef tuple = PyError.Check(CPython.PyTuple_New(args.Length));
        for (int i = 0; i < args.Length; i++)
            CPython.PyTuple_SetItem(tuple.Borrow(), i, Convert(args[i], $"PyAppendArg num:{i}").Steal());
        using NewRef keywords = kwargs is null ? default : Keywords(kwargs);
        NewRef result = CPython.PyObject_Call(callable, tuple.Borrow(), keywords.Borrow());
        if (result.IsNull)
            PyError.TakePending().Show();
        return result;
    }

    static NewRef Keywords(Dictionary<string, object?> values)
    {
        NewRef dict = PyError.Check(CPython.PyDict_New());
        try
        {
            foreach (var (name, value) in values)
            {
                using NewRef key = ToPython.Value(name);
                using NewRef item = Convert(value, $"PySetKwarg key:{name} type:string value:{value}");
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

    /// <param name="place">Which value it is, for the fault; the text is made only then.</param>
    static NewRef Convert(object? value, FormattableString place)
    {
        try
        {
            return TypeTraits<object?>.From(value);
        }
        catch (Exception e)
        {
            throw new ArgumentException($"{FormattableString.Invariant(place)} type:Object is error!", e);
        }
    }
}
