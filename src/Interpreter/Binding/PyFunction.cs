using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A script's callable, kept for later calls: <c>handler.Call(timer, now)</c>. As a parameter it accepts callables only, and
/// with <c>?</c> also None. <see cref="PyObject.Dispose"/> lets go of it, even while it runs.
/// </summary>
public class PyFunction : PyObject, IPyHandle<PyFunction>
{
    protected PyFunction(BorrowedRef callable)
        : base(callable) { }

    static bool IPyHandle<PyFunction>.Accepts(BorrowedRef value) => Kinds.IsCallable(value);

    static PyFunction IPyHandle<PyFunction>.Keep(BorrowedRef value) => new(Checked(value));

    protected static BorrowedRef Checked(BorrowedRef value) =>
        Kinds.IsCallable(value) ? value : throw new PyMisfit(value, "callable");

    /// <summary>Calls it. What it raises goes on as a <see cref="PyError"/>.</summary>
    public void Call(params ReadOnlySpan<PyValue> arguments) => PyCall.Function(Ref, arguments).Dispose();

    /// <summary>Calls it. What it raises is shown as the interpreter shows uncaught exceptions, and the caller goes on.</summary>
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

/// <summary>A script's callable whose result is needed: <c>bool accepted = verify.Call(certificate)</c>.</summary>
public sealed class PyFunction<TResult> : PyFunction, IPyHandle<PyFunction<TResult>>
{
    PyFunction(BorrowedRef callable)
        : base(callable) { }

    static bool IPyHandle<PyFunction<TResult>>.Accepts(BorrowedRef value) => Kinds.IsCallable(value);

    static PyFunction<TResult> IPyHandle<PyFunction<TResult>>.Keep(BorrowedRef value) => new(Checked(value));

    public new TResult Call(params ReadOnlySpan<PyValue> arguments)
    {
        using NewRef result = PyCall.Function(Ref, arguments);
        return PyConvert<TResult>.Read(result.Borrow());
    }
}
