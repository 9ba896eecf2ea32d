using System.Runtime.InteropServices;

namespace Interpreter.CApi;

// The C API for numbers, strings and bytes. Only the 64-bit functions are used, because C's <c>long</c> has 32 bits on some
// systems.
public static unsafe partial class CPython
{
    [DllImport(Library), SuppressGCTransition]
    public static extern NewRef PyLong_FromLongLong(long value);

    [DllImport(Library), SuppressGCTransition]
    public static extern NewRef PyLong_FromUnsignedLongLong(ulong value);

    /// <summary>Returns the value. -1 can also mean failure; check <see cref="PyErr_Occurred"/>.</summary>
    [DllImport(Library)]
    public static extern long PyLong_AsLongLong(BorrowedRef value);

    [DllImport(Library)]
    public static extern ulong PyLong_AsUnsignedLongLong(BorrowedRef value);

    /// <summary>Returns the lowest 64 bits of an int of any size.</summary>
    [DllImport(Library)]
    public static extern ulong PyLong_AsUnsignedLongLongMask(BorrowedRef value);

    [DllImport(Library)]
    public static extern NewRef PyNumber_Index(BorrowedRef value);

    [DllImport(Library), SuppressGCTransition]
    public static extern NewRef PyFloat_FromDouble(double value);

    /// <summary>Returns the value. -1 can also mean failure; check <see cref="PyErr_Occurred"/>.</summary>
    [DllImport(Library)]
    public static extern double PyFloat_AsDouble(BorrowedRef value);

    [DllImport(Library)]
    public static extern NewRef PyUnicode_FromStringAndSize(byte* utf8, nint length);

    [DllImport(Library)]
    public static extern NewRef PyUnicode_InternFromString(byte* utf8);

    /// <summary>
    /// Returns the string as UTF-8 in memory that belongs to the string object. Returns null with a pending error if the value
    /// is not a string or contains lone surrogates.
    /// </summary>
    [DllImport(Library)]
    public static extern byte* PyUnicode_AsUTF8AndSize(BorrowedRef value, nint* length);

    [DllImport(Library)]
    public static extern NewRef PyBytes_FromStringAndSize(byte* data, nint length);

    [DllImport(Library), SuppressGCTransition]
    internal static extern byte* PyBytes_AsString(BorrowedRef bytes);

    [DllImport(Library), SuppressGCTransition]
    internal static extern nint PyBytes_Size(BorrowedRef bytes);

    [DllImport(Library)]
    public static extern int PyObject_GetBuffer(BorrowedRef value, BufferView* view, int flags);

    [DllImport(Library)]
    public static extern void PyBuffer_Release(BufferView* view);
}
