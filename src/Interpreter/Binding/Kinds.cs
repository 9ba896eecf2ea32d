using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Asks what kind of value something is.</summary>
public static unsafe class Kinds
{
    /// <summary>
    /// Whether a value is an int, str, bytes, tuple, list, dict, exception or type, or of a class derived from it.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Is(BorrowedRef value, TypeFlags subclass) =>
        ((TypeFlags)CPython.PyType_GetFlags(InPlace.Type(value)) & subclass) != 0;

    /// <summary>A float, or an object of a class derived from it.</summary>
    public static bool IsFloat(BorrowedRef value) =>
        InPlace.Type(value) == Known.Float || CPython.PyType_IsSubtype(InPlace.Type(value), Known.Float) != 0;

    /// <summary>An int, or an object that stands for one; a float does not.</summary>
    public static bool IsInteger(BorrowedRef value)
    {
        if (Is(value, TypeFlags.IntSubclass))
            return true;
        fixed (byte* name = "__index__"u8)
            return CPython.PyObject_HasAttrString(InPlace.Type(value), name) != 0;
    }

    /// <summary>A float or int, or an object that stands for one.</summary>
    public static bool IsNumber(BorrowedRef value)
    {
        if (InPlace.Type(value) == Known.Float || IsInteger(value))
            return true;
        fixed (byte* name = "__float__"u8)
            return CPython.PyObject_HasAttrString(InPlace.Type(value), name) != 0;
    }

    /// <summary>Bytes, or an object whose memory can be read like theirs.</summary>
    public static bool IsBytesLike(BorrowedRef value)
    {
        BufferView view;
        if (CPython.PyObject_GetBuffer(value, &view, 0) != 0)
        {
            CPython.PyErr_Clear();
            return false;
        }
        CPython.PyBuffer_Release(&view);
        return true;
    }

    public static bool IsCallable(BorrowedRef value) => CPython.PyCallable_Check(value) != 0;
}
