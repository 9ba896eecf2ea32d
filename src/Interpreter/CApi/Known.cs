namespace Interpreter.CApi;

/// <summary>
/// The interpreter's fixed objects: constants, built-in types, exceptions. All live as long as the process, so they need no
/// counting. The fields are read-only so that compiled code holds their addresses as constants; the library must therefore be
/// loaded before the first use.
/// </summary>
public static unsafe class Known
{
    public static readonly BorrowedRef None = Address("_Py_NoneStruct");
    public static readonly BorrowedRef True = Address("_Py_TrueStruct");
    public static readonly BorrowedRef False = Address("_Py_FalseStruct");
    public static readonly BorrowedRef NotImplemented = Address("_Py_NotImplementedStruct");

    public static readonly BorrowedRef Object = Address("PyBaseObject_Type");
    public static readonly BorrowedRef Type = Address("PyType_Type");
    public static readonly BorrowedRef Bool = Address("PyBool_Type");
    public static readonly BorrowedRef Int = Address("PyLong_Type");
    public static readonly BorrowedRef Float = Address("PyFloat_Type");
    public static readonly BorrowedRef Text = Address("PyUnicode_Type");
    public static readonly BorrowedRef List = Address("PyList_Type");

    public static readonly BorrowedRef Exception = Value("PyExc_Exception");
    public static readonly BorrowedRef TypeError = Value("PyExc_TypeError");
    public static readonly BorrowedRef ValueError = Value("PyExc_ValueError");
    public static readonly BorrowedRef RuntimeError = Value("PyExc_RuntimeError");
    public static readonly BorrowedRef AttributeError = Value("PyExc_AttributeError");

    /// <summary>A built-in exception by its name in scripts, "KeyError".</summary>
    public static BorrowedRef ErrorType(string name) => Value("PyExc_" + name);

    static BorrowedRef Address(string export) => new(PythonLibrary.Data(export));

    static BorrowedRef Value(string export) => new(*(nint*)PythonLibrary.Data(export));
}
