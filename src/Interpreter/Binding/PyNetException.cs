using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Attaches a .NET exception to the Python exception that was created from it. C# code further up the call stack finds the .NET
/// exception as the <see cref="Exception.InnerException"/> of the <see cref="PyError"/>.
/// </summary>
sealed unsafe class PyNetException(Exception exception) : IPyInstance, IPyDeclared
{
    const string AttributeName = "__net_exception__";

    static readonly PyClass declaration = new(
        "builtins.NetException"u8,
        "The .NET exception that caused a Python exception."u8,
        null,
        PyLayout.Object(collected: false),
        new()
    );

    PyLink link;

    static PyClass IPyDeclared.Declaration => declaration;

    PyClass IPyInstance.PyClass => declaration;

    ref PyLink IPyInstance.PyLink => ref link;

    /// <param name="cause">The Python exception that is set as the cause of the pending exception, or null.</param>
    public static void AttachToPending(Exception exception, PyObject? cause = null)
    {
        nint type,
            value,
            traceback;
        CPython.PyErr_Fetch(&type, &value, &traceback);
        CPython.PyErr_NormalizeException(&type, &value, &traceback);
        using (NewRef holder = PyInstances.ToPython(new PyNetException(exception)))
            PyNames.Set(new(value), AttributeName, holder.Borrow());
        if (cause is not null)
            CPython.PyException_SetCause(new(value), cause.Ref.Own().Steal());
        CPython.PyErr_Restore(type, value, traceback);
    }

    public static Exception? FindAttached(PyObject? exception)
    {
        if (exception is null)
            return null;
        using NewRef holder = PyNames.GetAttribute(exception.Ref, AttributeName);
        if (!holder.IsNull)
            return declaration.Accepts(holder.Borrow()) ? declaration.Read<PyNetException>(holder.Borrow()).Exception : null;
        // The search can also fail at the recursion limit. Do not throw that error: creating it would search again.
        CPython.PyErr_Clear();
        return null;
    }

    Exception Exception { get; } = exception;
}
