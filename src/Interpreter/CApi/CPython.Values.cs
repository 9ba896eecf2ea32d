using System.Runtime.InteropServices;

namespace Interpreter.CApi;

/// <summary>Numbers, text and bytes. Only the 64-bit forms are used: C's <c>long</c> has 32 bits on some systems.</summary>
public static unsafe partial class CPython
{
    [DllImport(Library), SuppressGCTransition]
    public static extern NewRef PyLong_FromLongLong(long value);

    [DllImport(Library), SuppressGCTransition]
    public static extern NewRef PyLong_FromUnsignedLongLong(ulong value);

    /// <summary>-1 may be the value or a failure: ask <see cref="PyErr_Occurred"/>.</summary>
    [DllImport(Library)]
    public static extern long PyLong_AsLongLong(BorrowedRef value);

    [DllImport(Library)]
    public static extern ulong PyLong_AsUnsignedLongLong(BorrowedRef value);

    /// <summary>Cuts the value to 64 bits instead of refusing a larger one.</summary>
    [DllImport(Library)]
    public static extern ulong PyLong_AsUnsignedLongLongMask(BorrowedRef value);

    [DllImport(Library)]
    public static extern NewRef PyNumber_Index(BorrowedRef value);

    [DllImport(Library), SuppressGCTransition]
    public static extern NewRef PyFloat_FromDouble(double value);

    /// <summary>-1 may be the value or a failure: ask <see cref="PyErr_Occurred"/>.</summary>
    [DllImport(Library)]
    public static extern double PyFloat_AsDouble(BorrowedRef value);

    [DllImport(Library)]
    public static extern NewRef PyUnicode_FromStringAndSize(byte* utf8, nint length);

    [DllImport(Library)]
    public static extern NewRef PyUnicode_InternFromString(byte* utf8);

    /// <summary>The text as UTF-8; the memory belongs to the text object. Null for anything but text.</summary>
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
