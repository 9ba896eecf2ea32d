using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Finds out where a text may go on in the next line, in any language: the library libunibreak knows. Without it lines break at spaces
/// and around Chinese letters.
/// </summary>
static unsafe class LineBreaks
{
    /// <summary>The library's answer for a place where the line must end.</summary>
    public const byte Must = 0;

    /// <summary>Its answer for a place where the line may end.</summary>
    public const byte May = 1;

    const byte Never = 2;

    const char FirstChinese = '\u2E80';
    const char LastChinese = '\uFAFF';

    static readonly delegate* unmanaged<char*, nuint, byte*, byte*, void> library = Open();

    /// <summary>Says for each char of a text what holds right behind it.</summary>
    public static void Find(ReadOnlySpan<char> text, Span<byte> breaks)
    {
        breaks = breaks[..text.Length];
        if (library is null || IsDeadly(text))
            FindSimply(text, breaks);
        else
            // Only beside Chinese letters do quotation marks say which side they belong to: elsewhere one may be an apostrophe.
            fixed (char* first = text)
            fixed (
                byte* answer = breaks,
                    language = text.ContainsAnyInRange(FirstChinese, LastChinese) ? "zh\0"u8 : "\0"u8
            )
                library(first, (nuint)text.Length, language, answer);
    }

    /// <summary>
    /// Version 1 of the library ends the whole program at the letters that flags are written with, and at U+FFFF. Some other pictures
    /// have the same second half; they do not matter.
    /// </summary>
    static bool IsDeadly(ReadOnlySpan<char> text) => text.ContainsAnyInRange('\uDDE6', '\uDDFF') || text.Contains('\uFFFF');

    internal static void FindSimply(ReadOnlySpan<char> text, Span<byte> breaks)
    {
        for (int i = 0; i < text.Length; i++)
        {
            char next = i + 1 < text.Length ? text[i + 1] : '\n';
            breaks[i] =
                text[i] == '\n' ? Must
                : char.IsWhiteSpace(next) ? Never
                : char.IsWhiteSpace(text[i]) || IsChinese(next) && !IsOpening(text[i]) || IsChinese(text[i]) && !IsClosing(next)
                    ? May
                : Never;
        }
    }

    static bool IsChinese(char letter) => letter is >= FirstChinese and <= LastChinese && char.IsLetter(letter);

    static bool IsOpening(char letter) =>
        char.GetUnicodeCategory(letter) is UnicodeCategory.OpenPunctuation or UnicodeCategory.InitialQuotePunctuation;

    static bool IsClosing(char letter) => char.IsPunctuation(letter) && !IsOpening(letter);

    static delegate* unmanaged<char*, nuint, byte*, byte*, void> Open()
    {
        foreach (string name in (string[])["libunibreak.so.1", "libunibreak.so.5", "libunibreak.so.6"])
        {
            if (!NativeLibrary.TryLoad(name, out nint handle))
                continue;
            ((delegate* unmanaged<void>)NativeLibrary.GetExport(handle, "init_linebreak"))();
            return (delegate* unmanaged<char*, nuint, byte*, byte*, void>)NativeLibrary.GetExport(handle, "set_linebreaks_utf16");
        }
        Debug.LogWarning(
            "libunibreak is missing, so lines of text may break in odd places: Debian's package libunibreak1 brings it"
        );
        return null;
    }
}
