using System.Runtime.InteropServices;
using System.Text;

namespace Engine.UI;

/// <summary>A line of a text: its range of characters, its width, and its extent above and below the baseline.</summary>
readonly record struct TextLine(int Start, int End, float Width, float Ascent, float Descent);

/// <summary>Measures characters and divides a text into lines. All lengths are in units of the canvas.</summary>
sealed class LineWrapper
{
    /// <summary>A tolerance for rounding errors, so that a text fits into an area with its own preferred size.</summary>
    const float Tolerance = 0.01f;

    readonly List<TextLine> lines = [];
    float[] advances = [];
    byte[] breaks = [];
    bool hasBreaks;
    int currentRun;

    public FormattedText Text { get; } = new();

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

    /// <summary>Returns the total height of lines. <paramref name="spacing"/> is a multiple of the line height.</summary>
    public static float GetHeight(ReadOnlySpan<TextLine> lines, float spacing)
    {
        float height = 0f;
        foreach (ref readonly TextLine line in lines)
            height += (line.Ascent + line.Descent) * spacing;
        // There is no line spacing after the last line.
        return lines.IsEmpty ? 0f : height - (lines[^1].Ascent + lines[^1].Descent) * (spacing - 1f);
    }

    /// <summary>
    /// Returns the number of lines that fit into a height. <paramref name="spacing"/> is a multiple of the line height.
    /// </summary>
    public int CountVisibleLines(float height, float spacing)
    {
        float top = 0f;
        for (int i = 0; i < lines.Count; i++)
        {
            float lineHeight = lines[i].Ascent + lines[i].Descent;
            if (top + lineHeight > height + Tolerance)
                return i;
            top += lineHeight * spacing;
        }
        return lines.Count;
    }

    /// <param name="width">The width at which lines are wrapped, or 0 for no wrapping.</param>
    public void DivideIntoLines(string text, in TextSettings settings, float width)
    {
        Text.Parse(text, settings);
        lines.Clear();
        hasBreaks = false;
        currentRun = 0;
        ReadOnlySpan<char> chars = Text.Characters;
        if (advances.Length < chars.Length)
            advances = new float[Math.Max(chars.Length, 2 * advances.Length)];
        MeasureCharacters(chars, settings.Font);
        for (int start = 0; start <= chars.Length; )
        {
            int end = chars[start..].IndexOf('\n');
            end = end < 0 ? chars.Length : start + end;
            AddParagraph(chars, start, end, settings, width > 0f ? width + Tolerance : float.PositiveInfinity);
            start = end + 1;
        }
    }

    void MeasureCharacters(ReadOnlySpan<char> chars, Font font)
    {
        ReadOnlySpan<TextRun> runs = CollectionsMarshal.AsSpan(Text.Runs);
        for (int index = 0; index < runs.Length; index++)
        {
            float size = runs[index].Size;
            int end = index + 1 < runs.Length ? runs[index + 1].Start : chars.Length;
            for (int i = runs[index].Start; i < end; i++)
            {
                if (runs[index].IsIcon)
                    advances[i] = size;
                else if (!char.IsSurrogate(chars[i]))
                    advances[i] = font[chars[i]].Advance * size;
                else
                {
                    int character = GetCharacter(chars, i, out int length);
                    advances[i] = font[character].Advance * size;
                    // The second half of a surrogate pair has no width.
                    if (length == 2 && i + 1 < end)
                        advances[++i] = 0f;
                }
            }
        }
    }

    /// <summary>Returns the character at an index. Characters above U+FFFF consist of two code units.</summary>
    public static int GetCharacter(ReadOnlySpan<char> chars, int index, out int length)
    {
        bool isValid = Rune.DecodeFromUtf16(chars[index..], out Rune rune, out length) == System.Buffers.OperationStatus.Done;
        return isValid ? rune.Value : chars[index];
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
        int nextBreak = start;
        x = 0f;
        for (int i = start; i < end; i++)
        {
            float advance = advances[i];
            // White space may extend beyond the end of a line.
            while (x + advance > width && i > start && advance > 0f && !char.IsWhiteSpace(chars[i]))
            {
                // Break a word that is longer than a line.
                if (nextBreak == start)
                    nextBreak = i;
                AddLine(chars, start, nextBreak, settings);
                start = nextBreak;
                x = 0f;
                foreach (float characterWidth in advances.AsSpan(start, i - start))
                    x += characterWidth;
            }
            x += advance;
            if (breaks[i] == LineBreaks.Allowed)
                nextBreak = i + 1;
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
        int visibleEnd = end;
        while (visibleEnd > start && char.IsWhiteSpace(chars[visibleEnd - 1]))
            visibleEnd--;
        float width = 0f;
        foreach (float advance in advances.AsSpan(start, visibleEnd - start))
            width += advance;
        float size = GetMaxSize(start, end);
        lines.Add(new(start, end, width, size * settings.Font.Ascent, size * settings.Font.Descent));
    }

    /// <summary>Returns the largest font size in a range. Ranges must be requested in ascending order.</summary>
    float GetMaxSize(int start, int end)
    {
        List<TextRun> runs = Text.Runs;
        while (currentRun + 1 < runs.Count && runs[currentRun + 1].Start <= start)
            currentRun++;
        float maxSize = runs[currentRun].Size;
        for (int i = currentRun + 1; i < runs.Count && runs[i].Start < end; i++)
            maxSize = MathF.Max(maxSize, runs[i].Size);
        return maxSize;
    }
}
