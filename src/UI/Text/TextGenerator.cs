using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Lays out texts. The result contains a quad for each visible character and icon. A generator stores only the last result, so
/// one generator can serve any number of labels.
/// </summary>
public sealed class TextGenerator
{
    /// <summary>
    /// The distance by which an icon extends below the baseline, as a fraction of its size. It matches Chinese characters.
    /// </summary>
    const float IconDepth = 0.12f;

    /// <summary>
    /// The maximum number of quads, which is more than a screen can display. Without a limit, a very long text from another
    /// player could take seconds and gigabytes.
    /// </summary>
    const int MaxQuads = 1 << 17;

    readonly LineWrapper lines = new();
    readonly List<TextQuad> quads = [];
    int visibleLineCount;

    public ReadOnlySpan<TextQuad> Quads => CollectionsMarshal.AsSpan(quads);

    /// <summary>Gets the number of characters, including tags, in the lines that fit into the area.</summary>
    public int VisibleCharacters { get; private set; }

    /// <summary>Gets whether some glyphs are not available before the next frame.</summary>
    internal bool HasMissingGlyphs { get; private set; }

    /// <summary>Returns the length of the longest line without wrapping.</summary>
    public float GetPreferredWidth(string text, in TextSettings settings)
    {
        lines.DivideIntoLines(text, settings, width: 0f);
        return lines.Width;
    }

    /// <summary>Returns the height of all lines when they are wrapped at the width of the area.</summary>
    public float GetPreferredHeight(string text, in TextSettings settings)
    {
        FindLines(text, settings);
        return LineWrapper.GetHeight(lines.Lines, settings.LineSpacing);
    }

    /// <summary>Calculates how much of a text fits, without creating quads.</summary>
    public void MeasureVisible(string text, in TextSettings settings)
    {
        quads.Clear();
        FindLines(text, settings);
        visibleLineCount =
            settings.Area.height > 0f ? lines.CountVisibleLines(settings.Area.height, settings.LineSpacing) : lines.Lines.Length;
        VisibleCharacters =
            visibleLineCount == lines.Lines.Length ? text.Length
            : visibleLineCount == 0 ? 0
            : lines.Text.GetSourceIndex(lines.Lines[visibleLineCount].Start);
    }

    /// <summary>Lays out a text and creates its quads.</summary>
    public void Generate(string text, in TextSettings settings)
    {
        MeasureVisible(text, settings);
        HasMissingGlyphs = false;
        if (!settings.Font.HasTypeface)
            return;
        ReadOnlySpan<TextLine> visibleLines = lines.Lines;
        if (settings.Truncates)
            visibleLines = visibleLines[..Math.Max(visibleLineCount, 1)];
        float top = GetTop(visibleLines, settings);
        int run = 0;
        foreach (ref readonly TextLine line in visibleLines)
        {
            AddLine(line, top - line.Ascent, settings, ref run);
            top -= (line.Ascent + line.Descent) * settings.LineSpacing;
        }
    }

    /// <summary>
    /// Gets the positions of all characters of a text without tags, including white space, and the position after the last one.
    /// Each rectangle is as wide as the distance to the next character and as high as the line.
    /// </summary>
    public void GetCharacterAreas(string text, in TextSettings settings, List<Rect> areas)
    {
        areas.Clear();
        FindLines(text, settings);
        ReadOnlySpan<TextLine> allLines = lines.Lines;
        float top = settings.Area.y + GetTop(allLines, settings);
        for (int i = 0; i < allLines.Length; i++)
        {
            TextLine line = allLines[i];
            float height = line.Ascent + line.Descent;
            float x = settings.Area.x + GetLineStart(line, settings);
            for (int index = line.Start; index < line.End; x += lines.Advances[index++])
                areas.Add(new(x, top - height, lines.Advances[index], height));
            // Add the end of the line, unless the line is only wrapped.
            if (i == allLines.Length - 1 || allLines[i + 1].Start > line.End)
                areas.Add(new(x, top - height, 0f, height));
            top -= height * settings.LineSpacing;
        }
    }

    void FindLines(string text, in TextSettings settings) =>
        lines.DivideIntoLines(text, settings, settings.Wraps ? settings.Area.width : 0f);

    /// <summary>Returns the height of the first line's upper edge above the lower edge of the area.</summary>
    static float GetTop(ReadOnlySpan<TextLine> visibleLines, in TextSettings settings)
    {
        float height = settings.Area.height;
        float freeHeight = height > 0f ? height - LineWrapper.GetHeight(visibleLines, settings.LineSpacing) : 0f;
        return height - freeHeight * ((int)settings.Alignment / 3) * 0.5f;
    }

    /// <summary>Returns the distance of a line from the left edge of the area.</summary>
    static float GetLineStart(in TextLine line, in TextSettings settings)
    {
        float freeWidth = settings.Area.width > 0f ? settings.Area.width - line.Width : 0f;
        return freeWidth * ((int)settings.Alignment % 3) * 0.5f;
    }

    /// <param name="baseline">The height of the baseline above the lower edge of the area.</param>
    /// <param name="run">The index of the run in which the line starts, or of an earlier run.</param>
    void AddLine(in TextLine line, float baseline, in TextSettings settings, ref int run)
    {
        ReadOnlySpan<char> chars = lines.Text.Characters;
        ReadOnlySpan<TextRun> runs = CollectionsMarshal.AsSpan(lines.Text.Runs);
        ReadOnlySpan<float> advances = lines.Advances;
        float x = GetLineStart(line, settings);
        baseline = MathF.Round(baseline * settings.PixelsPerUnit);
        for (int index = line.Start; index < line.End; )
        {
            while (run + 1 < runs.Length && runs[run + 1].Start <= index)
                run++;
            var pen = new QuadBuilder(runs[run], settings);
            int end = run + 1 < runs.Length ? Math.Min(runs[run + 1].Start, line.End) : line.End;
            for (; index < end; index++)
            {
                // The second half of a surrogate pair was drawn together with the first.
                if (!char.IsLowSurrogate(chars[index]) || index == 0 || !char.IsHighSurrogate(chars[index - 1]))
                    AddCharacter(pen, chars, index, x, baseline);
                x += advances[index];
            }
        }
    }

    void AddCharacter(in QuadBuilder pen, ReadOnlySpan<char> chars, int index, float x, float baseline)
    {
        if (quads.Count == MaxQuads)
            return;
        int source = lines.Text.GetSourceIndex(index);
        if (pen.Run.IsIcon)
        {
            quads.Add(pen.CreateIcon(source, x, baseline - pen.Run.Size * IconDepth * pen.PixelsPerUnit));
            return;
        }
        int character = char.IsSurrogate(chars[index]) ? LineWrapper.GetCharacter(chars, index, out _) : chars[index];
        ref readonly FontGlyph glyph = ref pen.Font[character];
        if (glyph.IsBlank)
            return;
        HasMissingGlyphs |= !pen.TryCreate(glyph, source, x, baseline, out TextQuad quad);
        quads.Add(quad);
    }
}
