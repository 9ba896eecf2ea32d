/*
 * Creates Python values from C# values and returns them as references the caller must release.
 * Numbers go directly to one C API call, booleans and None get an owned reference to a shared
 * object, and C# nulls become None. Byte data, strings and dicts allocate, so their results pass
 * through PyError.Check. Dictionary leaves the conversion of keys and values to the two functions
 * it receives, which can be overloads from here.
 */
using System.Buffers;
using System.Runtime.CompilerServices;
using System.Text;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Converts the most common C# types to Python values. <see cref="PyConvert{T}"/> converts all other types.</summary>
public static unsafe class ToPython
{
    public static NewRef None => Builtins.None.Own();

    public static NewRef Value(bool value) => (value ? Builtins.True : Builtins.False).Own();

    public static NewRef Value(int value) => CPython.PyLong_FromLongLong(value);

    public static NewRef Value(long value) => CPython.PyLong_FromLongLong(value);

    public static NewRef Value(uint value) => CPython.PyLong_FromLongLong(value);

    /// <summary>
    /// Needs the unsigned call: as a long, 18446744073709551615 would arrive in Python as -1.
    /// </summary>
    public static NewRef Value(ulong value) => CPython.PyLong_FromUnsignedLongLong(value);

    public static NewRef Value(double value) => CPython.PyFloat_FromDouble(value);

    /// <summary>Returns the numeric value of an enum member without boxing.</summary>
    public static long GetNumber<T>(T value)
        where T : struct, Enum =>
        Type.GetTypeCode(typeof(T)) switch
        {
            // BitCast needs equal sizes, hence one arm per width. Widening then keeps the sign: an
            // sbyte -1 stays -1, a byte 255 stays 255.
            TypeCode.SByte => Unsafe.BitCast<T, sbyte>(value),
            TypeCode.Byte => Unsafe.BitCast<T, byte>(value),
            TypeCode.Int16 => Unsafe.BitCast<T, short>(value),
            TypeCode.UInt16 => Unsafe.BitCast<T, ushort>(value),
            TypeCode.Int32 => Unsafe.BitCast<T, int>(value),
            TypeCode.UInt32 => Unsafe.BitCast<T, uint>(value),
            _ => Unsafe.BitCast<T, long>(value),
        };

    public static NewRef Value(IPyInstance? value) => PyInstances.ToPython(value);

    public static NewRef Value(PyObject? value) => value is null ? None : value.Ref.Own();

    public static NewRef Value(byte[]? value) => value is null ? None : Value(value.AsSpan());

    public static NewRef Value(ReadOnlySpan<byte> value)
    {
        // An empty span pins as a null pointer, which is valid here because the length is 0.
        fixed (byte* data = value)
            return PyError.Check(CPython.PyBytes_FromStringAndSize(data, value.Length));
    }

    /// <summary>Creates a dict. The order of the entries is kept.</summary>
    public static NewRef Dictionary<TKey, TValue>(
        IEnumerable<KeyValuePair<TKey, TValue>> entries,
        Func<TKey, NewRef> writeKey,
        Func<TValue, NewRef> writeValue
    )
    {
        NewRef dict = PyError.Check(CPython.PyDict_New());
        try
        {
            foreach (var (key, value) in entries)
            {
                using NewRef convertedKey = writeKey(key);
                using NewRef convertedValue = writeValue(value);
                // The dict takes its own references, so both converted ones are released after
                // each entry. If two keys are equal in Python, the later value wins.
                PyError.Check(CPython.PyDict_SetItem(dict.Borrow(), convertedKey.Borrow(), convertedValue.Borrow()));
            }
            return dict;
        }
        catch
        {
            // The caller never receives the partly filled dict, so it must be released here.
            dict.Dispose();
            throw;
        }
    }

    [SkipLocalsInit]
    public static NewRef Value(string? value)
    {
        if (value is null)
            return None;
        const int StackBufferSize = 256;
        byte[]? rentedBuffer = null;
        // The worst case is (length + 1) * 3 bytes: 84 characters give 255 and use the stack, 85
        // give 258 and rent an array.
        int maxLength = Encoding.UTF8.GetMaxByteCount(value.Length);
        Span<byte> buffer =
            maxLength <= StackBufferSize
                ? stackalloc byte[StackBufferSize]
                : rentedBuffer = ArrayPool<byte>.Shared.Rent(maxLength);
        int length = Encoding.UTF8.GetBytes(value, buffer);
        NewRef text;
        fixed (byte* utf8 = buffer)
            text = CPython.PyUnicode_FromStringAndSize(utf8, length);
        // Python has copied the bytes by now. Returning the array before the check keeps it from
        // being lost if the check throws.
        if (rentedBuffer is not null)
            ArrayPool<byte>.Shared.Return(rentedBuffer);
        return PyError.Check(text);
    }
}
