using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Tests the types of Python values.</summary>
public static unsafe class TypeChecks
{
    /// <summary>
    /// Returns whether a value is an instance of a built-in type or of a subclass. The flags select the types: int, str, bytes,
    /// tuple, list, dict, exception or type.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Is(BorrowedRef value, TypeFlags subclass) =>
        ((TypeFlags)CPython.PyType_GetFlags(ObjectMemory.Type(value)) & subclass) != 0;

    /// <summary>Returns whether a value is a float or an instance of a subclass.</summary>
    public static bool IsFloat(BorrowedRef value) =>
        ObjectMemory.Type(value) == Builtins.Float || CPython.PyType_IsSubtype(ObjectMemory.Type(value), Builtins.Float) != 0;

    /// <summary>Returns whether a value is an int or has <c>__index__</c>. Floats do not match.</summary>
    public static bool IsInteger(BorrowedRef value)
    {
        if (Is(value, TypeFlags.IntSubclass))
            return true;
        fixed (byte* name = "__index__"u8)
            return CPython.PyObject_HasAttrString(ObjectMemory.Type(value), name) != 0;
    }

    /// <summary>Returns whether a value is a float or int, or can be converted to a float.</summary>
    public static bool IsNumber(BorrowedRef value)
    {
        if (ObjectMemory.Type(value) == Builtins.Float || IsInteger(value))
            return true;
        fixed (byte* name = "__float__"u8)
            return CPython.PyObject_HasAttrString(ObjectMemory.Type(value), name) != 0;
    }

    /// <summary>Returns whether a value supports the buffer protocol, as bytes do.</summary>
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
