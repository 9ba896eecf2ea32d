using System.Runtime.CompilerServices;

namespace Interpreter.CApi;

/// <summary>
/// Reads the commonest values straight from the interpreter's memory, which is several times faster than asking it. The
/// layout of these objects is the same in 3.7 to 3.11 and changed with 3.12. <see cref="PythonLibrary"/> lets no version in
/// that was not checked here.
/// </summary>
/// <remarks>
/// Every object starts with its count (8 bytes) and its type. Since 3.12 only 32 bits of the count are used, and a negative one
/// marks an object that lives for ever. An int follows with its length in 30-bit digits, negative for
/// a negative number, and the digits; since 3.12 with a tag of length and sign instead. A str has its length, hash and state
/// bits, and when it is ASCII its characters right behind.
/// </remarks>
public static unsafe class InPlace
{
    static readonly bool Tagged = PythonLibrary.Version.Minor >= 12;
    static readonly int AsciiOffset = Tagged ? 40 : 48;
    const uint CompactAscii = 0x60;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static BorrowedRef Type(BorrowedRef value) => new(*(nint*)(value.Pointer + 8));

    /// <summary>The value of an int of up to 30 bits; false for any other object, also for a larger int.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool TryInt(BorrowedRef value, out int number)
    {
        if (Type(value) == Known.Int)
        {
            nint head = *(nint*)(value.Pointer + 16);
            int digit = *(int*)(value.Pointer + 24);
            if (Tagged)
            {
                number = (1 - (int)(head & 3)) * digit;
                return (nuint)head < 16;
            }
            number = (int)head * digit;
            return (nuint)(head + 1) <= 2;
        }
        number = 0;
        return false;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool TryFloat(BorrowedRef value, out double number)
    {
        if (Type(value) == Known.Float)
        {
            number = *(double*)(value.Pointer + 16);
            return true;
        }
        number = 0;
        return false;
    }

    /// <summary>The characters of an ASCII str, valid as long as the object.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool TryAscii(BorrowedRef value, out ReadOnlySpan<byte> text)
    {
        if (Type(value) == Known.Text && (*(uint*)(value.Pointer + 32) & CompactAscii) == CompactAscii)
        {
            text = new((byte*)value.Pointer + AsciiOffset, (int)*(nint*)(value.Pointer + 16));
            return true;
        }
        text = default;
        return false;
    }

    /// <summary>The number of items of a tuple, which must be one.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static nint TupleLength(BorrowedRef tuple) => *(nint*)(tuple.Pointer + 16);

    /// <summary>The items of a tuple, which must be one.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static BorrowedRef* TupleItems(BorrowedRef tuple) => (BorrowedRef*)(tuple.Pointer + 24);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static void AddReference(nint value)
    {
        if (!Tagged)
            ++*(nint*)value;
        else if (*(int*)value >= 0)
            ++*(int*)value;
    }

    /// <summary>
    /// Takes one reference off unless it is the last, which needs the interpreter. False when nothing was done.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static bool TryRelease(nint value)
    {
        if (Tagged)
        {
            int count = *(int*)value;
            if (count is 0 or 1)
                return false;
            if (count > 1)
                *(int*)value = count - 1;
            return true;
        }
        if (*(nint*)value <= 1)
            return false;
        --*(nint*)value;
        return true;
    }
}
