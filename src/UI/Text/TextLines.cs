using System.Runtime.InteropServices;
using System.Text;

namespace Engine.UI;

/// <summary>A line of a text: its range of characters, its width, and its extent above and below the baseline.</summary>
readonly record struct TextLine(int Start, int End, float Width, float Ascent, float Descent);

/// <summary>Measures characters and divides a text into lines. All lengths are in units of the canvas.</summary>
sealed class TextLines
{
    /// <summary>A tolerance for rounding errors, so that a text fits into an area with its own preferred size.</summary>
    const float Rounding = 0.01f;

    readonly List<TextLine> lines = [];
    float[] advances = [];
    byte[] breaks = [];
    bool hasBreaks;
    int run;

    public ShownText Text { get; } = new();

    public ReadOnlySpan<TextLine> Lines => CollectionsMarshal.AsSpan(lines);

    /// <summary>Gets the distance from each character to the next.</summary>
    public ReadOnlySpan<float> Advances => advances;

    public float Width
    {
        get
        {
            float widest = 0f;
            foreach (ref readonly TextLine line in Lines)
                widest = MathF.Max(widest, line.Width);
            return widest;
        }
    }

    /// <summary>Returns the total height of some lines.</summary>
    public static float HeightOf(ReadOnlySpan<TextLine> lines, float spacing)
    {
        float height = 0f;
        foreach (ref readonly TextLine line in lines)
            height += (line.Ascent + line.Descent) * spacing;
        // There is no line spacing after the last line.
        return lines.IsEmpty ? 0f : height - (lines[^1].Ascent + lines[^1].Descent) * (spacing - 1f);
    }

    /// <summary>Returns the number of lines that fit into a height.</summary>
    public int CountFitting(float height, float spacing)
    {
        float top = 0f;
        for (int i = 0; i < lines.Count; i++)
        {
            float own = lines[i].Ascent + lines[i].Descent;
            if (top + own > height + Rounding)
                return i;
            top += own * spacing;
        }
        return lines.Count;
    }

    /// <param name="width">The width at which lines are wrapped, or 0 for no wrapping.</param>
    public void Find(string text, in TextSettings settings, float width)
    {
        Text.Read(text, settings);
        lines.Clear();
        hasBreaks = false;
        run = 0;
        ReadOnlySpan<char> chars = Text.Chars;
        if (advances.Length < chars.Length)
            advances = new float[Math.Max(chars.Length, 2 * advances.Length)];
        Measure(chars, settings.Font);
        for (int start = 0; start <= chars.Length; )
        {
            int end = chars[start..].IndexOf('\n');
            end = end < 0 ? chars.Length : start + end;
            AddParagraph(chars, start, end, settings, width > 0f ? width + Rounding : float.PositiveInfinity);
            start = end + 1;
        }
    }

    void Measure(ReadOnlySpan<char> chars, Font font)
    {
        ReadOnlySpan<TextRun> runs = CollectionsMarshal.AsSpan(Text.Runs);
        for (int number = 0; number < runs.Length; number++)
        {
            float size = runs[number].Size;
            int end = number + 1 < runs.Length ? runs[number + 1].Start : chars.Length;
            for (int i = runs[number].Start; i < end; i++)
            {
                if (runs[number].IsIcon)
                    advances[i] = size;
                else if (!char.IsSurrogate(chars[i]))
                    advances[i] = font[chars[i]].Advance * size;
                else
                {
                    int character = CharacterAt(chars, i, out int length);
                    advances[i] = font[character].Advance * size;
                    // The second half of a surrogate pair has no width.
                    if (length == 2 && i + 1 < end)
                        advances[++i] = 0f;
                }
            }
        }
    }

    /// <summary>Returns the character at an index. Characters above U+FFFF consist of two code units.</summary>
    public static int CharacterAt(ReadOnlySpan<char> chars, int index, out int length)
    {
        bool isWhole = Rune.DecodeFromUtf16(chars[index..], out Rune rune, out length) == System.Buffers.OperationStatus.Done;
        return isWhole ? rune.Value : chars[index];
    }

    void AddParagraph(ReadOnlySpan<char> chars, int start, int end, in TextSettings settings, float width)
    {
        float x = 0f;
        foreach (float advance in advances.AsSpan(start, end - start))
            x += advance;
        // The condition also accepts NaN, for which wrapping would never end.
        if (!(x > width))
        {
            AddLine(chars, start, end, settings);
            return;
        }
        if (!hasBreaks)
            FindBreaks(chars);
        int next = start;
        x = 0f;
        for (int i = start; i < end; i++)
        {
            float advance = advances[i];
            // White space may extend beyond the end of a line.
            while (x + advance > width && i > start && advance > 0f && !char.IsWhiteSpace(chars[i]))
            {
                // Break a word that is longer than a line.
                if (next == start)
                    next = i;
                AddLine(chars, start, next, settings);
                start = next;
                x = 0f;
                foreach (float taken in advances.AsSpan(start, i - start))
                    x += taken;
            }
            x += advance;
            if (breaks[i] == LineBreaks.May)
                next = i + 1;
        }
        AddLine(chars, start, end, settings);
    }

    void FindBreaks(ReadOnlySpan<char> chars)
    {
        if (breaks.Length < chars.Length)
            breaks = new byte[advances.Length];
        LineBreaks.Find(chars, breaks);
        hasBreaks = true;
    }

    void AddLine(ReadOnlySpan<char> chars, int start, int end, in TextSettings settings)
    {
        int seenEnd = end;
        while (seenEnd > start && char.IsWhiteSpace(chars[seenEnd - 1]))
            seenEnd--;
        float width = 0f;
        foreach (float advance in advances.AsSpan(start, seenEnd - start))
            width += advance;
        float size = LargestSize(start, end);
        lines.Add(new(start, end, width, size * settings.Font.Ascent, size * settings.Font.Descent));
    }

    /// <summary>Returns the largest font size in a range. Ranges must be requested in ascending order.</summary>
    float LargestSize(int start, int end)
    {
        List<TextRun> runs = Text.Runs;
        while (run + 1 < runs.Count && runs[run + 1].Start <= start)
            run++;
        float largest = runs[run].Size;
        for (int i = run + 1; i < runs.Count && runs[i].Start < end; i++)
            largest = MathF.Max(largest, runs[i].Size);
        return largest;
    }
}
