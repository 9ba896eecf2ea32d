using System.Text;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A Python exception on its way through C#. Thrown out of a function that a script called, it reaches the script as the very
/// same exception, traceback included. To raise one: <c>throw PyError.TypeError("...")</c>.
/// </summary>
public sealed class PyError : Exception
{
    readonly PyObject type;
    readonly PyObject? value;
    readonly PyObject? traceback;

    PyError(PyObject type, PyObject? value, PyObject? traceback, string message, Exception? cause = null)
        : base(message, cause) => (this.type, this.value, this.traceback) = (type, value, traceback);

    /// <summary>The exception's class, such as KeyError.</summary>
    public PyObject Type => type;

    /// <summary>The exception object; null for one that was only made from a class and a text.</summary>
    public PyObject? Value => value;

    public static PyError TypeError(string message) => Make(Known.TypeError, message);

    public static PyError ValueError(string message) => Make(Known.ValueError, message);

    public static PyError RuntimeError(string message) => Make(Known.RuntimeError, message);

    /// <summary>Any built-in exception: <c>PyError.Of("ImportError", text)</c>.</summary>
    public static PyError Of(string type, string message, Exception? cause = null) =>
        Make(Known.ErrorType(type), message, cause);

    static PyError Make(BorrowedRef type, string message, Exception? cause = null) =>
        new(new(type), null, null, message, cause);

    /// <summary>Whether the exception is of a class, one of its subclasses included.</summary>
    public bool Is(BorrowedRef of) => CPython.PyErr_GivenExceptionMatches(type.Ref, of) != 0;

    /// <summary>The result of a call, or the error that it left.</summary>
    public static NewRef Check(NewRef result) => result.IsNull ? throw TakePending() : result;

    /// <summary>The same for calls that answer with a negative number when they fail.</summary>
    public static int Check(int result) => result < 0 ? throw TakePending() : result;

    /// <summary>Takes the pending error out of the interpreter.</summary>
    public static unsafe PyError TakePending()
    {
        nint type,
            value,
            traceback;
        CPython.PyErr_Fetch(&type, &value, &traceback);
        if (type == 0)
            return RuntimeError("The interpreter reported a failure without an error.");
        CPython.PyErr_NormalizeException(&type, &value, &traceback);
        PyObject kind = PyObject.Take(new(type))!;
        PyObject? exception = PyObject.Take(new(value));
        return new(kind, exception, PyObject.Take(new(traceback)), Describe(kind, exception), PyNetException.Behind(exception));
    }

    static string Describe(PyObject type, PyObject? value)
    {
        string name = TypeNames.Short(type.Ref);
        if (value is null)
            return name;
        using NewRef text = CPython.PyObject_Str(value.Ref);
        if (text.IsNull)
        {
            CPython.PyErr_Clear();
            return name;
        }
        return $"{name}: {FromPython.String(text.Borrow())}";
    }

    /// <summary>
    /// Makes any exception the interpreter's pending error and answers null for the function to return. Called where a C#
    /// function returns to the interpreter, which no exception may cross.
    /// </summary>
    public static nint Fail(Exception exception)
    {
        Raise(exception);
        return 0;
    }

    /// <summary>The same for functions that answer with a number, where -1 means a failure.</summary>
    public static int FailNumber(Exception exception)
    {
        Raise(exception);
        return -1;
    }

    internal static unsafe void Raise(Exception exception)
    {
        if (exception is PyError { value: { } value } error)
        {
            nint trace = error.traceback is { } traceback ? traceback.Ref.Own().Pointer : 0;
            CPython.PyErr_Restore(error.type.Ref.Own().Pointer, value.Ref.Own().Pointer, trace);
        }
        else if (exception is PyError made)
        {
            SetText(made.type.Ref, made.Message);
            if (made.InnerException is { } cause)
                PyNetException.AttachToPending(cause);
        }
        else
        {
            SetText(PyExceptions.TypeOf(exception.GetType()), exception.Message);
            if (exception is not PyMisfit)
                PyNetException.AttachToPending(exception);
        }
    }

    static unsafe void SetText(BorrowedRef type, string message)
    {
        fixed (byte* text = Encoding.UTF8.GetBytes(message + '\0'))
            CPython.PyErr_SetString(type, text);
    }

    /// <summary>
    /// Shows the exception the way the interpreter shows uncaught ones, through <c>sys.excepthook</c>. SystemExit is shown
    /// like any other and ends nothing.
    /// </summary>
    public unsafe void Show()
    {
        fixed (byte* name = "excepthook"u8)
        {
            BorrowedRef hook = CPython.PySys_GetObject(name);
            if (!hook.IsNull && hook != Known.None && value is not null)
            {
                using PyObject show = new(hook);
                try
                {
                    PyCall.Function(hook, [type, value, traceback]).Dispose();
                    return;
                }
                catch (PyError)
                {
                    // A broken hook must not hide the error: the interpreter's own way remains.
                }
            }
        }
        Raise(this);
        CPython.PyErr_WriteUnraisable(default);
    }
}
