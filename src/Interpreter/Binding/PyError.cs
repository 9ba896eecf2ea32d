using System.Text;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A Python exception on its way through C#. Thrown out of a function that a script called, it reaches the script as the very
/// same exception, traceback included. To raise one: <c>throw PyError.TypeError("...")</c>.
/// </summary>
/// <remarks>
/// The exception keeps the frames that it came through alive, and with them their variables. Code that catches it for good
/// ends with <see cref="Show"/> or <see cref="Dispose"/>, which let go of them at once.
/// </remarks>
public sealed class PyError : Exception, IDisposable
{
    /// <summary>How much deeper than scripts the showing of their exceptions may go.</summary>
    const int DepthToShow = 100;

    static bool isShowing;

    readonly BorrowedRef kind;
    readonly PyObject? value;

    PyError(BorrowedRef kind, PyObject? value, string message, Exception? cause)
        : base(message, cause) => (this.kind, this.value) = (kind, value);

    /// <summary>The exception object; null for one that was only made from a class and a text.</summary>
    public PyObject? Value => value;

    public static PyError TypeError(string message) => new(Known.TypeError, null, message, null);

    public static PyError ValueError(string message) => new(Known.ValueError, null, message, null);

    public static PyError RuntimeError(string message) => new(Known.RuntimeError, null, message, null);

    /// <summary>Any built-in exception: <c>PyError.Of("ImportError", text)</c>.</summary>
    public static PyError Of(string type, string message, Exception? cause = null) =>
        new(Known.ErrorType(type), null, message, cause);

    /// <summary>Whether the exception is of a class, one of its subclasses included.</summary>
    public bool Is(BorrowedRef type) =>
        CPython.PyErr_GivenExceptionMatches(value is { IsAlive: true } ? value.Ref : kind, type) != 0;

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
        // The interpreter takes frames that say nothing off the pending traceback alone, those of its import system for one.
        CPython.PyException_SetTraceback(new(value), new BorrowedRef(traceback).OrNone);
        if (traceback != 0)
            CPython.Release(traceback);
        CPython.Release(type);
        PyObject exception = PyObject.Take(new(value))!;
        return new(Known.RuntimeError, exception, Describe(exception.Ref), PyNetException.Behind(exception));
    }

    /// <summary>Type and text; the type alone when the text itself fails.</summary>
    static unsafe string Describe(BorrowedRef exception)
    {
        string name = TypeNames.Of(exception);
        using NewRef text = CPython.PyObject_Str(exception);
        nint length = 0;
        byte* utf8 = text.IsNull ? null : CPython.PyUnicode_AsUTF8AndSize(text.Borrow(), &length);
        if (utf8 != null)
            return $"{name}: {Encoding.UTF8.GetString(utf8, (int)length)}";
        CPython.PyErr_Clear();
        return name;
    }

    /// <summary>
    /// Makes any exception the interpreter's pending error and answers null for the function to return. Called where a C#
    /// function returns to the interpreter, which no exception may cross.
    /// </summary>
    public static unsafe nint Fail(Exception exception)
    {
        try
        {
            Raise(exception);
        }
        catch (Exception)
        {
            // Even reporting can fail, for want of memory. Whatever happens, nothing may leave this method.
            fixed (byte* text = "A native function failed, and so did the report of its error."u8)
                CPython.PyErr_SetString(Known.RuntimeError, text);
        }
        return 0;
    }

    /// <summary>The same for functions that answer with a number, where -1 means a failure.</summary>
    public static int FailNumber(Exception exception)
    {
        Fail(exception);
        return -1;
    }

    internal static void Raise(Exception exception)
    {
        if (exception is not PyError error)
        {
            SetText(PyExceptions.TypeOf(exception.GetType()), TextOf(exception));
            if (exception is not PyMisfit)
                PyNetException.AttachToPending(exception);
            return;
        }
        NewRef value = error.value is null ? default : error.value.Detach();
        if (!value.IsNull)
        {
            NewRef type = InPlace.Type(value.Borrow()).Own();
            CPython.PyErr_Restore(type.Pointer, value.Pointer, CPython.PyException_GetTraceback(value.Borrow()).Pointer);
            return;
        }
        if (error.InnerException is not { } cause)
        {
            SetText(error.kind, error.Message);
            return;
        }
        Raise(cause);
        using PyError reason = TakePending();
        SetText(error.kind, error.Message);
        PyNetException.AttachToPending(cause, reason.value);
    }

    /// <summary>The message without the name that .NET gives the parameter of a setter. It says nothing to a script.</summary>
    public static string TextOf(Exception exception) =>
        exception.Message.Replace(" (Parameter 'value')", "", StringComparison.Ordinal);

    static unsafe void SetText(BorrowedRef type, string message)
    {
        fixed (byte* text = Encoding.UTF8.GetBytes(message + '\0'))
            CPython.PyErr_SetString(type, text);
    }

    /// <summary>
    /// Shows the exception the way the interpreter shows uncaught ones, through <c>sys.excepthook</c>. SystemExit is shown
    /// like any other and ends nothing.
    /// </summary>
    public void Show()
    {
        // What a hook raises in its turn gets no more room, or it could go on without an end.
        if (isShowing)
        {
            CallHook();
            return;
        }
        int limit = CPython.Py_GetRecursionLimit();
        CPython.Py_SetRecursionLimit(limit + DepthToShow);
        isShowing = true;
        try
        {
            CallHook();
        }
        finally
        {
            isShowing = false;
            CPython.Py_SetRecursionLimit(limit);
        }
    }

    unsafe void CallHook()
    {
        Raise(this);
        nint type,
            exception,
            traceback;
        CPython.PyErr_Fetch(&type, &exception, &traceback);
        BorrowedRef caller = CPython.PyEval_GetFrame();
        if (traceback == 0 && !caller.IsNull)
        {
            // The function did not even begin, as at the end of a recursion, so the place is where it was called.
            CPython.PyErr_Restore(type, exception, traceback);
            _ = CPython.PyTraceBack_Here(caller);
            CPython.PyErr_Fetch(&type, &exception, &traceback);
        }
        CPython.PyErr_NormalizeException(&type, &exception, &traceback);
        fixed (byte* name = "excepthook"u8)
        {
            BorrowedRef hook = CPython.PySys_GetObject(name);
            BorrowedRef* arguments = stackalloc BorrowedRef[] { new(type), new(exception), new BorrowedRef(traceback).OrNone };
            using NewRef shown = hook.IsNull ? default : PyCall.Plain(hook, arguments, 3);
            if (shown.IsNull)
                CPython.PyErr_Clear();
            if (!shown.IsNull)
            {
                CPython.Release(type);
                CPython.Release(exception);
                if (traceback != 0)
                    CPython.Release(traceback);
                return;
            }
        }
        // Without a hook that works, the interpreter's last resort remains.
        CPython.PyErr_Restore(type, exception, traceback);
        CPython.PyErr_WriteUnraisable(default);
    }

    public void Dispose() => value?.Dispose();
}
