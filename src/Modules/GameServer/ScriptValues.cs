using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.GameServer;

/// <summary>
/// Reads arguments by the rules that the scripts of this module count on. They are looser than those of the binding layer for
/// numbers, which are cut to their width, and for bytes, which may be text.
/// </summary>
static class ScriptValues
{
    /// <summary>The lowest 64 bits of an int of any size.</summary>
    public static ulong Bits(BorrowedRef value) =>
        Kinds.Is(value, TypeFlags.IntSubclass) ? CPython.PyLong_AsUnsignedLongLongMask(value) : throw new PyMisfit(value, "int");

    /// <summary>An int that must fit.</summary>
    public static int Int32(BorrowedRef value) => Read(value, "an int of 32 bits", FromPython.Int32);

    public static string Text(BorrowedRef value)
    {
        string text = Read(value, "text", FromPython.String);
        return text.Contains('\0') ? throw new PyMisfit(value, "str without NUL") : text;
    }

    /// <summary>What bytes hold, or text as UTF-8; valid as long as the object.</summary>
    public static ReadOnlySpan<byte> Bytes(BorrowedRef value) => Read(value, "text or bytes", FromPython.TextOrBytes);

    /// <summary>A value of the right type that cannot be read is a wrong argument like any other.</summary>
    static T Read<T>(BorrowedRef value, string expected, Func<BorrowedRef, T> read)
        where T : allows ref struct
    {
        try
        {
            return read(value);
        }
        catch (PyError unreadable)
        {
            unreadable.Dispose();
            throw new PyMisfit(value, expected);
        }
    }
}
