using Interpreter.Binding;

namespace ScriptHost;

// Calls of script functions with up to ten arguments. The function is given by module and name, or as a Python object.
public static partial class VAzavizEnv
{
    /// <summary>
    /// Calls a script function. If it raises an exception, the exception is logged. Does nothing if the interpreter is not
    /// running.
    /// </summary>
    /// <exception cref="ArgumentException">An argument cannot be converted to a Python value.</exception>
    [Arities(10)]
    public static void PyCall<A>(string module, string method, A a)
    {
        if (CheckEnv())
            CallAndIgnoreResult(module, method, [Arg(a)]);
    }

    /// <summary>
    /// Calls a script function and converts its return value. Returns the default value of the type if the interpreter is not
    /// running, or if the function does not exist, raises an exception or returns a value that cannot be converted.
    /// </summary>
    /// <exception cref="ArgumentException">An argument cannot be converted to a Python value.</exception>
    /// <exception cref="InvalidOperationException">The caller is not on the main thread.</exception>
    [Arities(10)]
    public static R PyInvoke<A, R>(string module, string method, A a) =>
        CheckInvoke() ? ReadResult<R>(Call(module, method, [Arg(a)]), module, method) : default!;

    /// <inheritdoc cref="PyCall"/>
    [Arities(10)]
    public static void PyObjectCall<A>(this PyObject callable, A a)
    {
        if (CheckEnv())
            Call(callable, [Arg(a)]).Dispose();
    }

    /// <inheritdoc cref="PyInvoke"/>
    [Arities(10)]
    public static R PyObjectInvoke<A, R>(this PyObject callable, A a) =>
        CheckInvoke() ? ReadResult<R>(Call(callable, [Arg(a)]), callable) : default!;
}
