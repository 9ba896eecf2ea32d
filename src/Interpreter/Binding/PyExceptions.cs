using System.Reflection;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Maps .NET exceptions to Python exception types: the type that a <see cref="PyTypeAttribute"/> declares, or the corresponding
/// built-in type. An exported exception without a base class in Python derives from RuntimeError.
/// </summary>
static unsafe class PyExceptions
{
    static readonly Dictionary<Type, nint> declared = [];

    static readonly Dictionary<Type, string> builtIn = new()
    {
        [typeof(KeyNotFoundException)] = "KeyError",
        [typeof(IndexOutOfRangeException)] = "IndexError",
        [typeof(ArgumentException)] = "ValueError",
        [typeof(FormatException)] = "ValueError",
        [typeof(InvalidCastException)] = "TypeError",
        [typeof(OverflowException)] = "OverflowError",
        [typeof(DivideByZeroException)] = "ZeroDivisionError",
        [typeof(NotImplementedException)] = "NotImplementedError",
        [typeof(FileNotFoundException)] = "FileNotFoundError",
        [typeof(DirectoryNotFoundException)] = "FileNotFoundError",
        [typeof(UnauthorizedAccessException)] = "PermissionError",
        [typeof(TimeoutException)] = "TimeoutError",
        [typeof(IOException)] = "OSError",
        [typeof(OutOfMemoryException)] = "MemoryError",
        [typeof(PyMisfit)] = "TypeError",
        [typeof(PyMismatch)] = "TypeError",
        [typeof(Exception)] = "RuntimeError",
    };

    static PyExceptions() => InterpreterRun.Ended += declared.Clear;

    public static BorrowedRef TypeOf(Type exception)
    {
        if (exception.GetCustomAttribute<PyTypeAttribute>(inherit: false) is not { } attribute)
            return builtIn.TryGetValue(exception, out string? name) ? Known.ErrorType(name) : TypeOf(exception.BaseType!);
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
}
