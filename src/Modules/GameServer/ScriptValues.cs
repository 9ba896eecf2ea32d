using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.GameServer;

/// <summary>
/// Reads arguments by the rules that the scripts of this module rely on. They are less strict than those of other modules:
/// 64-bit numbers are truncated instead of rejected, and text is accepted as bytes.
/// </summary>
static class ScriptValues
{
    /// <summary>Returns the lowest 64 bits of an int of any size.</summary>
    public static ulong ToUInt64(BorrowedRef value) =>
        TypeChecks.Is(value, TypeFlags.IntSubclass)
            ? CPython.PyLong_AsUnsignedLongLongMask(value)
            : throw new PyTypeMismatchException(value, "int");

    /// <summary>Returns an int. Throws an exception if the value does not fit in 32 bits.</summary>
    public static int ToInt32(BorrowedRef value) => Read(value, "an int of 32 bits", FromPython.Int32);

    public static string ToText(BorrowedRef value)
    {
        string text = Read(value, "text", FromPython.String);
        return text.Contains('\0') ? throw new PyTypeMismatchException(value, "str without NUL") : text;
    }

    /// <summary>
    /// Returns the content of a bytes object, or of a text as UTF-8. The result is valid as long as the object exists.
    /// </summary>
    public static ReadOnlySpan<byte> ToBytes(BorrowedRef value) => Read(value, "text or bytes", FromPython.TextOrBytes);

    /// <summary>Reads a value. A value that has the right type but cannot be read is reported as a type mismatch.</summary>
    static T Read<T>(BorrowedRef value, string expected, Func<BorrowedRef, T> read)
        where T : allows ref struct
    {
        try
        {
            return read(value);
        }
        catch (PyError error)
        {
            error.Dispose();
            throw new PyTypeMismatchException(value, expected);
        }
    }
}
