using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>Texts of scripts for outputs and logs, which take every text and lose none.</summary>
public static unsafe class ScriptText
{
    /// <summary>
    /// A str as UTF-8, with code points that no text can hold ("\ud800") written out. Valid as long as the object.
    /// </summary>
    public static ReadOnlySpan<byte> Utf8(BorrowedRef text)
    {
        if (InPlace.TryAscii(text, out var ascii))
            return ascii;
        if (!Kinds.Is(text, TypeFlags.StringSubclass))
            throw new PyMisfit(text, "str");
        nint length;
        byte* utf8 = CPython.PyUnicode_AsUTF8AndSize(text, &length);
        if (utf8 != null)
            return new(utf8, checked((int)length));
        CPython.PyErr_Clear();
        using var broken = new PyObject(text);
        return broken.CallMethod<byte[]>("encode", "utf-8", "backslashreplace");
    }

    public static string String(BorrowedRef text) => Encoding.UTF8.GetString(Utf8(text));
}
