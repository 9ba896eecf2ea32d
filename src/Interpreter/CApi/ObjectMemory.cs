using System.Runtime.CompilerServices;

namespace Interpreter.CApi;

/// <summary>
/// Reads common values directly from the interpreter's memory, which is several times faster than calling the C API. The memory
/// layout is the same in Python 3.7 to 3.11 and changed in 3.12. <see cref="PythonLibrary"/> rejects versions that were not
/// tested.
/// </summary>
/// <remarks>
/// Each object starts with its reference count (8 bytes) and its type. Since Python 3.12, only 32 bits of the count are used, and
/// a negative count marks an immortal object. In an int, the number of 30-bit digits (negative for negative numbers) and the
/// digits follow; since 3.12, a tag contains length and sign. In a str, the length, hash and state follow, and in an ASCII string
/// the characters.
/// </remarks>
public static unsafe class ObjectMemory
{
    static readonly bool UsesTags = PythonLibrary.Version.Minor >= 12;
    static readonly int AsciiOffset = UsesTags ? 40 : 48;
    const uint CompactAscii = 0x60;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static BorrowedRef Type(BorrowedRef value) => new(*(nint*)(value.Pointer + 8));

    /// <summary>Reads an int of up to 30 bits. Returns false for larger numbers and other types.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool TryReadInt(BorrowedRef value, out int number)
    {
        if (Type(value) == Builtins.Int)
        {
            nint header = *(nint*)(value.Pointer + 16);
            int digit = *(int*)(value.Pointer + 24);
            if (UsesTags)
            {
                number = (1 - (int)(header & 3)) * digit;
                return (nuint)header < 16;
            }
            number = (int)header * digit;
            return (nuint)(header + 1) <= 2;
        }
        number = 0;
        return false;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool TryReadFloat(BorrowedRef value, out double number)
    {
        if (Type(value) == Builtins.Float)
        {
            number = *(double*)(value.Pointer + 16);
            return true;
        }
        number = 0;
        return false;
    }

    /// <summary>Reads the characters of an ASCII string. The span is valid as long as the object.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool TryReadAscii(BorrowedRef value, out ReadOnlySpan<byte> text)
    {
        if (Type(value) == Builtins.Text && (*(uint*)(value.Pointer + 32) & CompactAscii) == CompactAscii)
        {
            text = new((byte*)value.Pointer + AsciiOffset, (int)*(nint*)(value.Pointer + 16));
            return true;
        }
        text = default;
        return false;
    }

    /// <summary>Returns the number of items. The value must be a tuple.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static nint TupleLength(BorrowedRef tuple) => *(nint*)(tuple.Pointer + 16);

    /// <summary>Returns a pointer to the items. The value must be a tuple.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static BorrowedRef* TupleItems(BorrowedRef tuple) => (BorrowedRef*)(tuple.Pointer + 24);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static void AddReference(nint value)
    {
        if (!UsesTags)
            ++*(nint*)value;
        else if (*(int*)value >= 0)
            ++*(int*)value;
    }

    /// <summary>Releases a reference unless it is the last one. Returns false if the caller must use the C API instead.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static bool TryRelease(nint value)
    {
        if (UsesTags)
        {
            int referenceCount = *(int*)value;
            if (referenceCount is 0 or 1)
                return false;
            if (referenceCount > 1)
                *(int*)value = referenceCount - 1;
            return true;
        }
        if (*(nint*)value <= 1)
            return false;
        --*(nint*)value;
        return true;
    }
}
