using System.Text;

namespace Logging;

/// <summary>A part of a pattern: literal text, or a flag with its width and alignment.</summary>
readonly record struct PatternPart(byte[]? Text, char Flag = '\0', int Width = 0, char Side = '\0', bool Cuts = false)
{
    const int MostWidth = 64;

    public static bool IsFlag(char character) => "+nlLtvaAbhBcCYDxmdHIMSefFEprRTXzP^$@sg#!uioO".Contains(character);

    public static PatternPart[] Parse(string pattern)
    {
        var parts = new List<PatternPart>();
        var text = new StringBuilder();
        void EndText()
        {
            if (text.Length > 0)
                parts.Add(new PatternPart(Encoding.UTF8.GetBytes(text.ToString())));
            text.Clear();
        }

        for (int at = 0; at < pattern.Length; at++)
        {
            if (pattern[at] != '%')
            {
                text.Append(pattern[at]);
                continue;
            }
            PatternPart size = ReadWidth(pattern, ref at);
            if (at == pattern.Length)
                break;
            char flag = pattern[at];
            if (IsFlag(flag))
            {
                EndText();
                parts.Add(size with { Flag = flag });
            }
            else if (flag == '%')
                text.Append('%');
            else if (size.Cuts)
            {
                // In "%10!]", the exclamation mark is the flag for the function name, not the modifier for truncation.
                EndText();
                parts.Add(size with { Flag = '!', Cuts = false });
                text.Append(flag);
            }
            else
                text.Append('%').Append(flag);
        }
        EndText();
        return [.. parts];
    }

    /// <summary>Pads or truncates the text after <paramref name="start"/> to the width of this part.</summary>
    public void Fit(Utf8Buffer line, int start)
    {
        int missing = Width - (line.Length - start);
        if (missing < 0 && Cuts)
            line.Cut(start + Width);
        if (missing <= 0)
            return;
        int before = Side switch
        {
            '-' => 0,
            '=' => missing / 2,
            _ => missing,
        };
        line.Pad(start, before, missing - before);
    }

    /// <summary>Parses the width between % and the flag, and advances <paramref name="at"/> to the flag.</summary>
    static PatternPart ReadWidth(string pattern, ref int at)
    {
        at++;
        char side = at < pattern.Length && pattern[at] is '-' or '=' ? pattern[at++] : '\0';
        int digits = at;
        int width = 0;
        for (; at < pattern.Length && char.IsAsciiDigit(pattern[at]); at++)
            width = Math.Min(MostWidth, width * 10 + pattern[at] - '0');
        bool cuts = at > digits && at < pattern.Length && pattern[at] == '!';
        if (cuts)
            at++;
        return new PatternPart(null, Width: width, Side: side, Cuts: cuts);
    }
}
