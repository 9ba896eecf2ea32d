using Interpreter.Binding;

namespace ScriptHost;

// Calls of script functions with up to ten arguments, by the names of a module and its function or by a handle.
public static partial class VAzavizEnv
{
    /// <summary>Calls it. What it raises is shown in the log.</summary>
    [Arities(10)]
    public static void PyCall<A>(string module, string method, A a)
    {
        if (CheckEnv())
            Run(module, method, [Arg(a)]);
    }

    /// <summary>Calls it and converts what it returns; the default of the type when it raises or scripts do not run.</summary>
    [Arities(10)]
    public static R PyInvoke<A, R>(string module, string method, A a) =>
        CheckInvoke() ? Result<R>(Call(module, method, [Arg(a)]), module, method) : default!;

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
        CheckInvoke() ? Result<R>(Call(callable, [Arg(a)]), callable) : default!;
}
