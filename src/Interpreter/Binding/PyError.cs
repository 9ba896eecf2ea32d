using System.Text;
using Interpreter.CApi;
using Interpreter.Runtime;
using Logging;

namespace Interpreter.Binding;

/// <summary>
/// A Python exception in C# code. If it is thrown out of a function that a script called, the script receives the original
/// exception with its traceback. To raise a new one: <c>throw PyError.TypeError("...")</c>.
/// </summary>
/// <remarks>
/// The exception keeps the stack frames of its traceback alive, including their variables. Code that handles it must call
/// <see cref="Show"/> or <see cref="Dispose"/> to release them.
/// </remarks>
public sealed class PyError : Exception, IDisposable
{
    /// <summary>The additional recursion depth that is available for displaying exceptions.</summary>
    const int ExtraRecursionDepth = 100;

    static bool isShowing;

    readonly BorrowedRef exceptionType;
    readonly PyObject? value;

    PyError(BorrowedRef exceptionType, PyObject? value, string message, Exception? cause)
        : base(message, cause) => (this.exceptionType, this.value) = (exceptionType, value);

    /// <summary>Gets the exception object, or null if the exception was created from a type and a text.</summary>
    public PyObject? Value => value;

    public static PyError TypeError(string message) => new(Builtins.TypeError, null, message, null);

    public static PyError ValueError(string message) => new(Builtins.ValueError, null, message, null);

    public static PyError RuntimeError(string message) => new(Builtins.RuntimeError, null, message, null);

    /// <summary>Creates any built-in exception: <c>PyError.Of("ImportError", text)</c>.</summary>
    public static PyError Of(string type, string message, Exception? cause = null) =>
        new(Builtins.ErrorType(type), null, message, cause);

    /// <summary>Returns whether the exception is an instance of a type or of a subclass.</summary>
    public bool Is(BorrowedRef type) =>
        CPython.PyErr_GivenExceptionMatches(value is { IsAlive: true } ? value.Ref : exceptionType, type) != 0;

    /// <summary>Returns the result of a C API call. Throws the pending error if the result is null.</summary>
    public static NewRef Check(NewRef result) => result.IsNull ? throw TakePending() : result;

    /// <summary>Returns the result of a C API call. Throws the pending error if the result is negative.</summary>
    public static int Check(int result) => result < 0 ? throw TakePending() : result;

    /// <summary>Removes the pending error from the interpreter and returns it.</summary>
    public static unsafe PyError TakePending()
    {
        nint type,
            value,
            traceback;
        CPython.PyErr_Fetch(&type, &value, &traceback);
        if (type == 0)
            return RuntimeError("The interpreter reported a failure without an error.");
        CPython.PyErr_NormalizeException(&type, &value, &traceback);
        // The interpreter removes frames without information, such as those of the import system, only from the traceback that is
        // set on the exception.
        CPython.PyException_SetTraceback(new(value), new BorrowedRef(traceback).OrNone);
        if (traceback != 0)
            CPython.Release(traceback);
        CPython.Release(type);
        PyObject exception = PyObject.FromOwned(new(value))!;
        return new(Builtins.RuntimeError, exception, Describe(exception.Ref), PyNetException.FindAttached(exception));
    }

    /// <summary>Returns type and text of an exception, or only its type if the text cannot be created.</summary>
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
    /// Sets any exception as the interpreter's pending error and returns null as the result of the native function. Must be
    /// called at the boundary to the interpreter, because no exception may cross native frames.
    /// </summary>
    public static unsafe nint Fail(Exception exception)
    {
        try
        {
            Raise(exception);
        }
        catch (Exception)
        {
            // Creating the error can fail, for example if there is no memory. No exception may leave this method.
            fixed (byte* text = "A native function failed, and so did the report of its error."u8)
                CPython.PyErr_SetString(Builtins.RuntimeError, text);
        }
        return 0;
    }

    /// <summary>
    /// Sets any exception as the interpreter's pending error and returns -1, for native functions that report failure with this
    /// number.
    /// </summary>
    public static int FailNumber(Exception exception)
    {
        Fail(exception);
        return -1;
    }

    internal static void Raise(Exception exception)
    {
        if (exception is not PyError error)
        {
            SetPending(PyExceptions.GetPythonType(exception.GetType()), GetMessage(exception));
            if (exception is not PyTypeMismatchException)
                PyNetException.AttachToPending(exception);
            return;
        }
        NewRef value = error.value is null ? default : error.value.Detach();
        if (!value.IsNull)
        {
            NewRef type = ObjectMemory.Type(value.Borrow()).Own();
            CPython.PyErr_Restore(type.Pointer, value.Pointer, CPython.PyException_GetTraceback(value.Borrow()).Pointer);
            return;
        }
        if (error.InnerException is not { } cause)
        {
            SetPending(error.exceptionType, error.Message);
            return;
        }
        Raise(cause);
        using PyError causeError = TakePending();
        SetPending(error.exceptionType, error.Message);
        PyNetException.AttachToPending(cause, causeError.value);
    }

    /// <summary>Returns the message without the parameter name that .NET appends in property setters.</summary>
    public static string GetMessage(Exception exception) =>
        exception.Message.Replace(" (Parameter 'value')", "", StringComparison.Ordinal);

    static unsafe void SetPending(BorrowedRef type, string message)
    {
        fixed (byte* text = Encoding.UTF8.GetBytes(message + '\0'))
            CPython.PyErr_SetString(type, text);
    }

    /// <summary>
    /// Displays the exception like an uncaught one, through <c>sys.excepthook</c>. SystemExit is displayed like any other
    /// exception and does not end the program.
    /// </summary>
    public void Show()
    {
        // An exception in the hook itself gets no additional recursion depth, which prevents an endless recursion.
        if (isShowing)
        {
            CallHook();
            return;
        }
        int limit = CPython.Py_GetRecursionLimit();
        CPython.Py_SetRecursionLimit(limit + ExtraRecursionDepth);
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
            // If the function could not even start, for example because the recursion limit was reached, report the position of
            // the caller.
            CPython.PyErr_Restore(type, exception, traceback);
            _ = CPython.PyTraceBack_Here(caller);
            CPython.PyErr_Fetch(&type, &exception, &traceback);
        }
        CPython.PyErr_NormalizeException(&type, &exception, &traceback);
        fixed (byte* name = "excepthook"u8)
        {
            BorrowedRef hook = CPython.PySys_GetObject(name);
            BorrowedRef* arguments = stackalloc BorrowedRef[] { new(type), new(exception), new BorrowedRef(traceback).OrNone };
            using NewRef hookResult = hook.IsNull ? default : PyCall.TryCallBorrowed(hook, arguments, 3);
            bool isTooDeep = hookResult.IsNull && CPython.PyErr_ExceptionMatches(Builtins.ErrorType("RecursionError")) != 0;
            if (hookResult.IsNull)
                CPython.PyErr_Clear();
            // Python 3.12 also limits native recursion, and that limit cannot be raised: no Python code can display the
            // exception.
            if (isTooDeep)
                WriteWithCaller();
            if (!hookResult.IsNull || isTooDeep)
            {
                CPython.Release(type);
                CPython.Release(exception);
                if (traceback != 0)
                    CPython.Release(traceback);
                return;
            }
        }
        // Fall back to the interpreter's own output if the hook is missing or fails.
        CPython.PyErr_Restore(type, exception, traceback);
        CPython.PyErr_WriteUnraisable(default);
    }

    /// <summary>Writes the exception and the position of the calling script, without running Python code.</summary>
    void WriteWithCaller()
    {
        SourceLocation caller = ScriptLocation.Current();
        string file = Encoding.UTF8.GetString(caller.File);
        string function = Encoding.UTF8.GetString(caller.Function);
        VAzaviz.Writer?.Invoke($"  File \"{file}\", line {caller.Line}, in {function}\n{Message}\n");
    }

    public void Dispose() => value?.Dispose();
}
