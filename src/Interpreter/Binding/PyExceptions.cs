/*
 * Finds the Python exception type for a .NET exception type by walking up its base classes. A
 * class with its own attribute gets a Python type, created on first use and cached for the
 * session; any other class uses its exact entry in builtInNames or the result for its base class.
 */
using System.Reflection;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Maps .NET exceptions to Python exception types: the type that a <see cref="PyTypeAttribute"/> declares, or the corresponding
/// built-in type. The Python type of an exported exception derives from the type to which its C# base class is mapped.
/// </summary>
static unsafe class PyExceptions
{
    static readonly Dictionary<Type, nint> exportedTypes = [];

    /// <summary>
    /// Lookups are by exact type, so the order of entries does not matter. The entry for Exception
    /// ends the recursion in GetPythonType and must stay.
    /// </summary>
    static readonly Dictionary<Type, string> builtInNames = new()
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
        [typeof(PyTypeMismatchException)] = "TypeError",
        [typeof(PyArgumentException)] = "TypeError",
        [typeof(Exception)] = "RuntimeError",
    };

    /// <summary>
    /// The cached types belong to the ended interpreter; the next session creates them again on
    /// demand.
    /// </summary>
    static PyExceptions() => InterpreterSession.Ended += exportedTypes.Clear;

    public static BorrowedRef GetPythonType(Type exception)
    {
        // An inherited attribute is ignored, so that an unmarked subclass shares the Python type
        // of its base instead of getting a second one with the same name. ArgumentNullException,
        // for example, has no entry and reaches ValueError through ArgumentException.
        if (exception.GetCustomAttribute<PyTypeAttribute>(inherit: false) is not { } attribute)
            return builtInNames.TryGetValue(exception, out string? name)
                ? Builtins.ErrorType(name)
                : GetPythonType(exception.BaseType!);
        if (exportedTypes.TryGetValue(exception, out nint type))
            return new(type);
        byte* doc = attribute.Doc is null ? null : (byte*)Marshal.StringToCoTaskMemUTF8(attribute.Doc);
        byte* fullName = (byte*)Marshal.StringToCoTaskMemUTF8(attribute.Name);
        // The base class is resolved first, which may create its type too. The name must have the
        // form module.name, or the interpreter reports an error.
        type = PyError
            .Check(CPython.PyErr_NewExceptionWithDoc(fullName, doc, GetPythonType(exception.BaseType!), default))
            .Pointer;
        // The interpreter has made its own copies of both texts. Freeing a null doc does nothing.
        Marshal.FreeCoTaskMem((nint)doc);
        Marshal.FreeCoTaskMem((nint)fullName);
        // The cache keeps the owned reference, so callers get a borrowed one.
        exportedTypes.Add(exception, type);
        return new(type);
    }
}
