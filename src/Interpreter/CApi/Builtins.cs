namespace Interpreter.CApi;

/// <summary>
/// The static objects of the interpreter: constants, built-in types and exceptions. They exist as long as the process and need no
/// reference counting. The fields are read-only, so that the JIT compiler treats the addresses as constants. The Python library
/// must be loaded before the first access.
/// </summary>
public static unsafe class Builtins
{
    public static readonly BorrowedRef None = GetObject("_Py_NoneStruct");
    public static readonly BorrowedRef True = GetObject("_Py_TrueStruct");
    public static readonly BorrowedRef False = GetObject("_Py_FalseStruct");
    public static readonly BorrowedRef NotImplemented = GetObject("_Py_NotImplementedStruct");

    public static readonly BorrowedRef Object = GetObject("PyBaseObject_Type");
    public static readonly BorrowedRef Type = GetObject("PyType_Type");
    public static readonly BorrowedRef Bool = GetObject("PyBool_Type");
    public static readonly BorrowedRef Int = GetObject("PyLong_Type");
    public static readonly BorrowedRef Float = GetObject("PyFloat_Type");
    public static readonly BorrowedRef Text = GetObject("PyUnicode_Type");
    public static readonly BorrowedRef List = GetObject("PyList_Type");

    public static readonly BorrowedRef Exception = GetPointedObject("PyExc_Exception");
    public static readonly BorrowedRef TypeError = GetPointedObject("PyExc_TypeError");
    public static readonly BorrowedRef ValueError = GetPointedObject("PyExc_ValueError");
    public static readonly BorrowedRef RuntimeError = GetPointedObject("PyExc_RuntimeError");
    public static readonly BorrowedRef AttributeError = GetPointedObject("PyExc_AttributeError");

    /// <summary>Returns a built-in exception type by its Python name, such as "KeyError".</summary>
    public static BorrowedRef ErrorType(string name) => GetPointedObject("PyExc_" + name);

    static BorrowedRef GetObject(string export) => new(PythonLibrary.GetData(export));

    static BorrowedRef GetPointedObject(string export) => new(*(nint*)PythonLibrary.GetData(export));
}
