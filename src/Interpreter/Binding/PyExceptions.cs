using System.Reflection;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The Python exception for each .NET one: the type that its <see cref="PyTypeAttribute"/> declares, else the built-in one
/// that says the same. A marked exception that derives from no other kind is a RuntimeError.
/// </summary>
static unsafe class PyExceptions
{
    static readonly Dictionary<Type, nint> declared = [];

    static PyExceptions() => InterpreterRun.Ended += declared.Clear;

    public static BorrowedRef TypeOf(Type exception)
    {
        if (exception.GetCustomAttribute<PyTypeAttribute>(inherit: false) is not { } attribute)
            return BuiltIn(exception) is { } name ? Known.ErrorType(name) : TypeOf(exception.BaseType!);
        if (declared.TryGetValue(exception, out nint type))
            return new(type);
        byte* doc = attribute.Doc is null ? null : (byte*)Marshal.StringToCoTaskMemUTF8(attribute.Doc);
        byte* fullName = (byte*)Marshal.StringToCoTaskMemUTF8(attribute.Name);
        type = PyError.Check(CPython.PyErr_NewExceptionWithDoc(fullName, doc, TypeOf(exception.BaseType!), default)).Pointer;
        Marshal.FreeCoTaskMem((nint)doc);
        Marshal.FreeCoTaskMem((nint)fullName);
        declared.Add(exception, type);
        return new(type);
    }

    static string? BuiltIn(Type exception) =>
        exception == typeof(KeyNotFoundException) ? "KeyError"
        : exception == typeof(IndexOutOfRangeException) ? "IndexError"
        : exception == typeof(ArgumentException) ? "ValueError"
        : exception == typeof(FormatException) ? "ValueError"
        : exception == typeof(OverflowException) ? "OverflowError"
        : exception == typeof(DivideByZeroException) ? "ZeroDivisionError"
        : exception == typeof(NotImplementedException) ? "NotImplementedError"
        : exception == typeof(FileNotFoundException) ? "FileNotFoundError"
        : exception == typeof(DirectoryNotFoundException) ? "FileNotFoundError"
        : exception == typeof(UnauthorizedAccessException) ? "PermissionError"
        : exception == typeof(TimeoutException) ? "TimeoutError"
        : exception == typeof(IOException) ? "OSError"
        : exception == typeof(OutOfMemoryException) ? "MemoryError"
        : exception == typeof(PyMisfit) || exception == typeof(PyMismatch) ? "TypeError"
        : exception == typeof(Exception) ? "RuntimeError"
        : null;
}
