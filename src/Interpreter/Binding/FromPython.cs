using System.Runtime.CompilerServices;
using System.Text;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Converts Python values to the most common C# types. Throws a <see cref="PyTypeMismatchException"/> for a value of another
/// type and an OverflowError for an integer out of range. <see cref="PyConvert{T}"/> converts all other types.
/// </summary>
public static unsafe class FromPython
{
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static int Int32(BorrowedRef value) =>
        ObjectMemory.TryReadInt(value, out int number) ? number : (int)ReadInRange(value, int.MinValue, int.MaxValue);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long Int64(BorrowedRef value) => ObjectMemory.TryReadInt(value, out int number) ? number : ReadInt(value);

    public static sbyte SByte(BorrowedRef value) => (sbyte)ReadInRange(value, sbyte.MinValue, sbyte.MaxValue);

    public static byte Byte(BorrowedRef value) => (byte)ReadInRange(value, byte.MinValue, byte.MaxValue);

    public static short Int16(BorrowedRef value) => (short)ReadInRange(value, short.MinValue, short.MaxValue);

    public static ushort UInt16(BorrowedRef value) => (ushort)ReadInRange(value, ushort.MinValue, ushort.MaxValue);

    public static uint UInt32(BorrowedRef value) => (uint)ReadInRange(value, uint.MinValue, uint.MaxValue);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ulong UInt64(BorrowedRef value) =>
        ObjectMemory.TryReadInt(value, out int number) && number >= 0 ? (ulong)number : ReadUnsigned(value);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static double Double(BorrowedRef value) =>
        ObjectMemory.TryReadFloat(value, out double number) ? number : ReadFloat(value);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static float Single(BorrowedRef value) => (float)Double(value);

    /// <summary>Returns the truth value of any object.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Boolean(BorrowedRef value) =>
        value == Builtins.True || (value != Builtins.False && PyError.Check(CPython.PyObject_IsTrue(value)) != 0);

    public static string String(BorrowedRef value)
    {
        if (ObjectMemory.TryReadAscii(value, out var ascii))
            return Encoding.Latin1.GetString(ascii);
        if (!TypeChecks.Is(value, TypeFlags.StringSubclass))
            throw new PyTypeMismatchException(value, "str");
        nint length;
        byte* utf8 = CPython.PyUnicode_AsUTF8AndSize(value, &length);
        if (utf8 is null)
            throw PyError.TakePending();
        return Encoding.UTF8.GetString(utf8, (int)length);
    }

    /// <summary>
    /// Returns the content of a bytes-like object. For bytes, the span refers to the object's own memory and is valid as long as
    /// the object; other objects are copied, because scripts can change them.
    /// </summary>
    public static ReadOnlySpan<byte> Bytes(BorrowedRef value)
    {
        if (TypeChecks.Is(value, TypeFlags.BytesSubclass))
            return new(CPython.PyBytes_AsString(value), checked((int)CPython.PyBytes_Size(value)));
        BufferView view;
        if (CPython.PyObject_GetBuffer(value, &view, 0) != 0)
        {
            CPython.PyErr_Clear();
            throw new PyTypeMismatchException(value, "bytes");
        }
        byte[] copy = new ReadOnlySpan<byte>(view.Data, checked((int)view.Length)).ToArray();
        CPython.PyBuffer_Release(&view);
        return copy;
    }

    /// <summary>
    /// Returns the content of a bytes-like object, or the UTF-8 text of a str. The text is not copied and is valid as long as the
    /// str.
    /// </summary>
    public static ReadOnlySpan<byte> TextOrBytes(BorrowedRef value)
    {
        if (!TypeChecks.Is(value, TypeFlags.StringSubclass))
            return Bytes(value);
        nint length;
        byte* utf8 = CPython.PyUnicode_AsUTF8AndSize(value, &length);
        return utf8 is null ? throw PyError.TakePending() : new(utf8, checked((int)length));
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static long ReadInt(BorrowedRef value)
    {
        if (!TypeChecks.IsInteger(value))
            throw new PyTypeMismatchException(value, "int");
        long number = CPython.PyLong_AsLongLong(value);
        return number != -1 || CPython.PyErr_Occurred().IsNull ? number : throw PyError.TakePending();
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static ulong ReadUnsigned(BorrowedRef value)
    {
        if (!TypeChecks.IsInteger(value))
            throw new PyTypeMismatchException(value, "int");
        using NewRef integer = PyError.Check(CPython.PyNumber_Index(value));
        ulong number = CPython.PyLong_AsUnsignedLongLong(integer.Borrow());
        return number != ulong.MaxValue || CPython.PyErr_Occurred().IsNull ? number : throw PyError.TakePending();
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static long ReadInRange(BorrowedRef value, long minimum, long maximum)
    {
        long number = Int64(value);
        return number >= minimum && number <= maximum
            ? number
            : throw PyError.Of("OverflowError", $"{number} is not between {minimum} and {maximum}");
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static double ReadFloat(BorrowedRef value)
    {
        double number = CPython.PyFloat_AsDouble(value);
        if (number != -1 || CPython.PyErr_Occurred().IsNull)
            return number;
        var error = PyError.TakePending();
        if (!error.Is(Builtins.TypeError))
            throw error;
        error.Dispose();
        throw new PyTypeMismatchException(value, "float");
    }
}
