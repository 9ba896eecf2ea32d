using System.Buffers;
using System.Runtime.InteropServices;
using System.Text;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Text between the two worlds: .NET strings, the interpreter's str, and C strings that it keeps.</summary>
public static unsafe class Text
{
    /// <summary>A str with the text.</summary>
    public static NewRef ToPython(string text)
    {
        const int Short = 256;
        byte[]? rented = null;
        int most = Encoding.UTF8.GetMaxByteCount(text.Length);
        Span<byte> buffer = most <= Short ? stackalloc byte[Short] : rented = ArrayPool<byte>.Shared.Rent(most);
        int length = Encoding.UTF8.GetBytes(text, buffer);
        NewRef result;
        fixed (byte* utf8 = buffer)
            result = CPython.PyUnicode_FromStringAndSize(utf8, length);
        if (rented is not null)
            ArrayPool<byte>.Shared.Return(rented);
        return PyError.Check(result);
    }

    /// <summary>The text of a str. Anything else is a TypeError.</summary>
    public static string FromPython(BorrowedRef value)
    {
        if (InPlace.TryAscii(value, out var ascii))
            return Encoding.Latin1.GetString(ascii);
        nint length;
        byte* utf8 = CPython.PyUnicode_AsUTF8AndSize(value, &length);
        if (utf8 is null)
            throw PyError.TakePending();
        return Encoding.UTF8.GetString(utf8, (int)length);
    }

    /// <summary>A C string that is never freed: names and docs that the interpreter keeps pointers to.</summary>
    internal static byte* Keep(string text) => (byte*)Marshal.StringToCoTaskMemUTF8(text);
}
