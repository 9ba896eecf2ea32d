using System.Buffers;
using System.Text;

namespace Logging;

/// <summary>
/// Escapes control characters in text from servers, files and other users, for example as "\x1b". Otherwise such text could forge
/// log lines or send commands to a terminal.
/// </summary>
public static class Printable
{
    /// <summary>
    /// The UTF-8 bytes with which a control character can start, except tab and line feed. 0xC2 also starts printable characters.
    /// </summary>
    static readonly SearchValues<byte> escapeCandidates = SearchValues.Create([
        .. Enumerable.Range(0, 32).Select(control => (byte)control).Except("\t\n"u8.ToArray()),
        0x7f,
        0xc2,
    ]);

    /// <summary>Escapes a text that becomes part of a message. Line breaks and tabs are escaped, too.</summary>
    public static string Escape(string text) => EscapeControls(text, keepLineBreaks: false);

    /// <summary>Escapes a complete message. Line breaks and tabs are kept.</summary>
    public static string Message(string text) => EscapeControls(text, keepLineBreaks: true);

    static string EscapeControls(string text, bool keepLineBreaks)
    {
        if (!text.Any(char.IsControl))
            return text;
        var buffer = Utf8Buffer.Rent();
        Append(buffer, Encoding.UTF8.GetBytes(text), keepLineBreaks);
        string printable = Encoding.UTF8.GetString(buffer.Text);
        buffer.Return();
        return printable;
    }

    /// <summary>Appends a message and escapes its control characters, except for line breaks and tabs.</summary>
    internal static void Append(Utf8Buffer line, ReadOnlySpan<byte> message)
    {
        if (message.ContainsAny(escapeCandidates))
            Append(line, message, keepLineBreaks: true);
        else
            line.Append(message);
    }

    static void Append(Utf8Buffer line, ReadOnlySpan<byte> text, bool keepLineBreaks)
    {
        for (int i = 0; i < text.Length; i++)
        {
            byte next = i + 1 < text.Length ? text[i + 1] : (byte)0;
            if (text[i] == 0xc2 && next is >= 0x80 and < 0xa0)
                AppendEscaped(line, text[++i]);
            else if (text[i] is >= (byte)' ' and not 0x7f || keepLineBreaks && IsTabOrLineBreak(text[i], next))
                line.Append(text[i]);
            else
                AppendEscaped(line, text[i]);
        }
    }

    /// <summary>
    /// Returns whether a character is a tab or belongs to a line break. A carriage return without a line feed does not count: it
    /// would let a terminal overwrite the line.
    /// </summary>
    static bool IsTabOrLineBreak(byte character, byte next) =>
        character is (byte)'\t' or (byte)'\n' || character == (byte)'\r' && next == (byte)'\n';

    static void AppendEscaped(Utf8Buffer line, byte character)
    {
        line.Append(
            character switch
            {
                0 => "\\0"u8,
                (byte)'\t' => "\\t"u8,
                (byte)'\n' => "\\n"u8,
                (byte)'\r' => "\\r"u8,
                _ => Encoding.ASCII.GetBytes($"\\x{character:x2}"),
            }
        );
    }
}
