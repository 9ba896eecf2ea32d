using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A reference to a Python callable: <c>handler.Call(timer, now)</c>. As a parameter type it only accepts callables, and with
/// <c>?</c> also None. It can be disposed while the function runs.
/// </summary>
public class PyFunction : PyObject, IPyHandle<PyFunction>
{
    protected PyFunction(BorrowedRef callable)
        : base(callable) { }

    static bool IPyHandle<PyFunction>.Accepts(BorrowedRef value) => TypeChecks.IsCallable(value);

    static PyFunction IPyHandle<PyFunction>.Create(BorrowedRef value) => new(CheckCallable(value));

    protected static BorrowedRef CheckCallable(BorrowedRef value) =>
        TypeChecks.IsCallable(value) ? value : throw new PyTypeMismatchException(value, "callable");

    /// <summary>Calls the function. An exception in the script is thrown as a <see cref="PyError"/>.</summary>
    public void Call(params ReadOnlySpan<PyValue> arguments) => PyCall.Call(Ref, arguments).Dispose();

    /// <summary>
    /// Calls the function. An exception in the script is displayed like an uncaught one. Returns whether the call succeeded.
    /// </summary>
    public bool TryCall(params ReadOnlySpan<PyValue> arguments)
    {
        try
        {
            Call(arguments);
            return true;
        }
        catch (PyError error)
        {
            error.Show();
            return false;
        }
    }
}

/// <summary>A reference to a Python callable with a result: <c>bool accepted = verify.Call(certificate)</c>.</summary>
public sealed class PyFunction<TResult> : PyFunction, IPyHandle<PyFunction<TResult>>
{
    PyFunction(BorrowedRef callable)
        : base(callable) { }

    static bool IPyHandle<PyFunction<TResult>>.Accepts(BorrowedRef value) => TypeChecks.IsCallable(value);

    static PyFunction<TResult> IPyHandle<PyFunction<TResult>>.Create(BorrowedRef value) => new(CheckCallable(value));

    public new TResult Call(params ReadOnlySpan<PyValue> arguments)
    {
        using NewRef result = PyCall.Call(Ref, arguments);
        return PyConvert<TResult>.Read(result.Borrow());
    }
}
