using System.Runtime.CompilerServices;
using System.Text;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Converts Python values to the most common C# types. Throws a <see cref="PyMisfit"/> for a value of another type and an
/// OverflowError for a number out of range. <see cref="PyConvert{T}"/> converts all other types.
/// </summary>
public static unsafe class FromPython
{
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static int Int32(BorrowedRef value) =>
        InPlace.TryInt(value, out int number) ? number : (int)InRange(value, int.MinValue, int.MaxValue);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long Int64(BorrowedRef value) => InPlace.TryInt(value, out int number) ? number : AskInt(value);

    public static sbyte SByte(BorrowedRef value) => (sbyte)InRange(value, sbyte.MinValue, sbyte.MaxValue);

    public static byte Byte(BorrowedRef value) => (byte)InRange(value, byte.MinValue, byte.MaxValue);

    public static short Int16(BorrowedRef value) => (short)InRange(value, short.MinValue, short.MaxValue);

    public static ushort UInt16(BorrowedRef value) => (ushort)InRange(value, ushort.MinValue, ushort.MaxValue);

    public static uint UInt32(BorrowedRef value) => (uint)InRange(value, uint.MinValue, uint.MaxValue);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ulong UInt64(BorrowedRef value) =>
        InPlace.TryInt(value, out int number) && number >= 0 ? (ulong)number : AskUnsigned(value);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static double Double(BorrowedRef value) => InPlace.TryFloat(value, out double number) ? number : AskFloat(value);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static float Single(BorrowedRef value) => (float)Double(value);

    /// <summary>Returns the truth value of any object.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Boolean(BorrowedRef value) =>
        value == Known.True || (value != Known.False && PyError.Check(CPython.PyObject_IsTrue(value)) != 0);

    public static string String(BorrowedRef value)
    {
        if (InPlace.TryAscii(value, out var ascii))
            return Encoding.Latin1.GetString(ascii);
        if (!Kinds.Is(value, TypeFlags.StringSubclass))
            throw new PyMisfit(value, "str");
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
        if (Kinds.Is(value, TypeFlags.BytesSubclass))
            return new(CPython.PyBytes_AsString(value), checked((int)CPython.PyBytes_Size(value)));
        BufferView view;
        if (CPython.PyObject_GetBuffer(value, &view, 0) != 0)
        {
            CPython.PyErr_Clear();
            throw new PyMisfit(value, "bytes");
        }
        byte[] copy = new ReadOnlySpan<byte>(view.Data, checked((int)view.Length)).ToArray();
        CPython.PyBuffer_Release(&view);
        return copy;
    }

    /// <summary>Returns the content of a bytes-like object, or of a str as UTF-8, which is not copied.</summary>
    public static ReadOnlySpan<byte> TextOrBytes(BorrowedRef value)
    {
        if (!Kinds.Is(value, TypeFlags.StringSubclass))
            return Bytes(value);
        nint length;
        byte* utf8 = CPython.PyUnicode_AsUTF8AndSize(value, &length);
        return utf8 is null ? throw PyError.TakePending() : new(utf8, checked((int)length));
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static long AskInt(BorrowedRef value)
    {
        if (!Kinds.IsInteger(value))
            throw new PyMisfit(value, "int");
        long number = CPython.PyLong_AsLongLong(value);
        return number != -1 || CPython.PyErr_Occurred().IsNull ? number : throw PyError.TakePending();
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static ulong AskUnsigned(BorrowedRef value)
    {
        if (!Kinds.IsInteger(value))
            throw new PyMisfit(value, "int");
        using NewRef integer = PyError.Check(CPython.PyNumber_Index(value));
        ulong number = CPython.PyLong_AsUnsignedLongLong(integer.Borrow());
        return number != ulong.MaxValue || CPython.PyErr_Occurred().IsNull ? number : throw PyError.TakePending();
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static long InRange(BorrowedRef value, long least, long most)
    {
        long number = Int64(value);
        return number >= least && number <= most
            ? number
            : throw PyError.Of("OverflowError", $"{number} is not between {least} and {most}");
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static double AskFloat(BorrowedRef value)
    {
        double number = CPython.PyFloat_AsDouble(value);
        if (number != -1 || CPython.PyErr_Occurred().IsNull)
            return number;
        var error = PyError.TakePending();
        if (!error.Is(Known.TypeError))
            throw error;
        error.Dispose();
        throw new PyMisfit(value, "float");
    }
}
