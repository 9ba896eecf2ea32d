namespace Interpreter.CApi;

/// <summary>
/// The static objects of the interpreter: constants, built-in types and exceptions. They exist as long as the process and need no
/// reference counting. The fields are read-only, so that the JIT compiler treats the addresses as constants. The Python library
/// must be loaded before the first access.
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

    /// <summary>Returns a built-in exception type by its Python name, such as "KeyError".</summary>
    public static BorrowedRef ErrorType(string name) => Value("PyExc_" + name);

    static BorrowedRef Address(string export) => new(PythonLibrary.Data(export));

    static BorrowedRef Value(string export) => new(*(nint*)PythonLibrary.Data(export));
}
