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
    public static PyError Of(string type, string message) => Make(Known.ErrorType(type), message);

    static PyError Make(BorrowedRef type, string message) => new(new(type), null, null, message);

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
        return new(kind, exception, PyObject.Take(new(traceback)), Describe(kind, exception), NetException.Behind(exception));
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
        return $"{name}: {Text.FromPython(text.Borrow())}";
    }

    /// <summary>
    /// Makes any exception the interpreter's pending error. Called where a C# function returns to the interpreter, which no
    /// exception may cross.
    /// </summary>
    public static unsafe void Raise(Exception exception)
    {
        if (exception is PyError error && error.value is { } value)
        {
            NewRef type = error.type.Ref.Own(),
                instance = value.Ref.Own();
            nint trace = error.traceback is { } traceback ? traceback.Ref.Own().Pointer : 0;
            CPython.PyErr_Restore(type.Pointer, instance.Pointer, trace);
            return;
        }
        if (exception is PyError made)
            SetText(made.type.Ref, made.Message);
        else
            NetException.Raise(exception);
    }

    internal static unsafe void SetText(BorrowedRef type, string message)
    {
        fixed (byte* text = Encoding.UTF8.GetBytes(message + '\0'))
            CPython.PyErr_SetString(type, text);
    }
}
