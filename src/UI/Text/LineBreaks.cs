using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Finds the positions at which a line may be wrapped. The library libunibreak supports all languages. Without it, lines are
/// wrapped at spaces and next to Chinese characters.
/// </summary>
static unsafe class LineBreaks
{
    /// <summary>The value of the library for a mandatory line break.</summary>
    public const byte Mandatory = 0;

    /// <summary>The value of the library for an allowed line break.</summary>
    public const byte Allowed = 1;

    const byte Forbidden = 2;

    const char FirstChinese = '\u2E80';
    const char LastChinese = '\uFAFF';

    static readonly delegate* unmanaged<char*, nuint, byte*, byte*, void> findBreaks = LoadLibrary();

    /// <summary>Writes for each code unit whether the line may or must end after it.</summary>
    public static void Find(ReadOnlySpan<char> text, Span<byte> breaks)
    {
        breaks = breaks[..text.Length];
        if (findBreaks is null || CrashesLibrary(text))
            FindWithoutLibrary(text, breaks);
        else
            // Specify Chinese only for texts with Chinese characters. In other texts, a quotation mark may be an apostrophe.
            fixed (char* first = text)
            fixed (
                byte* result = breaks,
                    language = text.ContainsAnyInRange(FirstChinese, LastChinese) ? "zh\0"u8 : "\0"u8
            )
                findBreaks(first, (nuint)text.Length, language, result);
    }

    /// <summary>
    /// Returns whether the text contains characters at which version 1 of the library crashes: those of flag emoji, and U+FFFF.
    /// Some other emoji end with the same code unit; they are treated in the same way.
    /// </summary>
    static bool CrashesLibrary(ReadOnlySpan<char> text) => text.ContainsAnyInRange('\uDDE6', '\uDDFF') || text.Contains('\uFFFF');

    internal static void FindWithoutLibrary(ReadOnlySpan<char> text, Span<byte> breaks)
    {
        for (int i = 0; i < text.Length; i++)
        {
            char next = i + 1 < text.Length ? text[i + 1] : '\n';
            breaks[i] =
                text[i] == '\n' ? Mandatory
                : char.IsWhiteSpace(next) ? Forbidden
                : char.IsWhiteSpace(text[i]) || IsChinese(next) && !IsOpening(text[i]) || IsChinese(text[i]) && !IsClosing(next)
                    ? Allowed
                : Forbidden;
        }
    }

    static bool IsChinese(char character) => character is >= FirstChinese and <= LastChinese && char.IsLetter(character);

    static bool IsOpening(char character) =>
        char.GetUnicodeCategory(character) is UnicodeCategory.OpenPunctuation or UnicodeCategory.InitialQuotePunctuation;

    static bool IsClosing(char character) => char.IsPunctuation(character) && !IsOpening(character);

    static delegate* unmanaged<char*, nuint, byte*, byte*, void> LoadLibrary()
    {
        foreach (string name in (string[])["libunibreak.so.1", "libunibreak.so.5", "libunibreak.so.6"])
        {
            if (!NativeLibrary.TryLoad(name, out nint handle))
                continue;
            ((delegate* unmanaged<void>)NativeLibrary.GetExport(handle, "init_linebreak"))();
            return (delegate* unmanaged<char*, nuint, byte*, byte*, void>)NativeLibrary.GetExport(handle, "set_linebreaks_utf16");
        }
        Debug.LogWarning(
            "Cannot load libunibreak. Lines of text may be wrapped at unsuitable positions. Install the Debian package libunibreak1."
        );
        return null;
    }
}
