using System.Text;

namespace Logging;

/// <summary>A part of a pattern: literal text, or a flag with its width and alignment.</summary>
readonly record struct PatternPart(byte[]? Text, char Flag = '\0', int Width = 0, char Alignment = '\0', bool Truncates = false)
{
    const int MaxWidth = 64;

    public static bool IsFlag(char character) => "+nlLtvaAbhBcCYDxmdHIMSefFEprRTXzP^$@sg#!uioO".Contains(character);

    public static PatternPart[] Parse(string pattern)
    {
        var parts = new List<PatternPart>();
        var text = new StringBuilder();
        void AddText()
        {
            if (text.Length > 0)
                parts.Add(new PatternPart(Encoding.UTF8.GetBytes(text.ToString())));
            text.Clear();
        }

        for (int index = 0; index < pattern.Length; index++)
        {
            if (pattern[index] != '%')
            {
                text.Append(pattern[index]);
                continue;
            }
            PatternPart format = ReadWidth(pattern, ref index);
            if (index == pattern.Length)
                break;
            char flag = pattern[index];
            if (IsFlag(flag))
            {
                AddText();
                parts.Add(format with { Flag = flag });
            }
            else if (flag == '%')
                text.Append('%');
            else if (format.Truncates)
            {
                // In "%10!]", the exclamation mark is the flag for the function name, not the modifier for truncation.
                AddText();
                parts.Add(format with { Flag = '!', Truncates = false });
                text.Append(flag);
            }
            else
                text.Append('%').Append(flag);
        }
        AddText();
        return [.. parts];
    }

    /// <summary>Pads or truncates the text after <paramref name="start"/> to the width of this part.</summary>
    public void ApplyWidth(Utf8Buffer line, int start)
    {
        int padding = Width - (line.Length - start);
        if (padding < 0 && Truncates)
            line.Truncate(start + Width);
        if (padding <= 0)
            return;
        int before = Alignment switch
        {
            '-' => 0,
            '=' => padding / 2,
            _ => padding,
        };
        line.Pad(start, before, padding - before);
    }

    /// <summary>Parses the width between % and the flag, and advances <paramref name="index"/> to the flag.</summary>
    static PatternPart ReadWidth(string pattern, ref int index)
    {
        index++;
        char alignment = index < pattern.Length && pattern[index] is '-' or '=' ? pattern[index++] : '\0';
        int digitsStart = index;
        int width = 0;
        for (; index < pattern.Length && char.IsAsciiDigit(pattern[index]); index++)
            width = Math.Min(MaxWidth, width * 10 + pattern[index] - '0');
        bool truncates = index > digitsStart && index < pattern.Length && pattern[index] == '!';
        if (truncates)
            index++;
        return new PatternPart(null, Width: width, Alignment: alignment, Truncates: truncates);
    }
}
