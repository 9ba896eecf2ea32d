using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>Converts Python strings for output and logs. All strings can be converted, even invalid ones.</summary>
public static unsafe class ScriptText
{
    /// <summary>
    /// Returns a string as UTF-8. Lone surrogates are escaped ("\ud800"). The span is valid as long as the object.
    /// </summary>
    public static ReadOnlySpan<byte> Utf8(BorrowedRef text)
    {
        if (ObjectMemory.TryReadAscii(text, out var ascii))
            return ascii;
        if (!TypeChecks.Is(text, TypeFlags.StringSubclass))
            throw new PyTypeMismatchException(text, "str");
        nint length;
        byte* utf8 = CPython.PyUnicode_AsUTF8AndSize(text, &length);
        if (utf8 != null)
            return new(utf8, checked((int)length));
        CPython.PyErr_Clear();
        using var invalidText = new PyObject(text);
        return invalidText.CallMethod<byte[]>("encode", "utf-8", "backslashreplace");
    }

    public static string String(BorrowedRef text) => Encoding.UTF8.GetString(Utf8(text));
}
