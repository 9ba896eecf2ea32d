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
    const int MostQuads = 1 << 17;

    readonly TextLines lines = new();
    readonly List<TextQuad> quads = [];
    int fitting;

    public ReadOnlySpan<TextQuad> Quads => CollectionsMarshal.AsSpan(quads);

    /// <summary>Gets the number of characters, including tags, in the lines that fit into the area.</summary>
    public int VisibleCharacters { get; private set; }

    /// <summary>Gets whether some glyphs are not available before the next frame.</summary>
    internal bool IsUnfinished { get; private set; }

    /// <summary>Returns the length of the longest line without wrapping.</summary>
    public float GetPreferredWidth(string text, in TextSettings settings)
    {
        lines.Find(text, settings, width: 0f);
        return lines.Width;
    }

    /// <summary>Returns the height of all lines when they are wrapped at the width of the area.</summary>
    public float GetPreferredHeight(string text, in TextSettings settings)
    {
        FindLines(text, settings);
        return TextLines.HeightOf(lines.Lines, settings.LineSpacing);
    }

    /// <summary>Calculates how much of a text fits, without creating quads.</summary>
    public void Fit(string text, in TextSettings settings)
    {
        quads.Clear();
        FindLines(text, settings);
        fitting =
            settings.Place.height > 0f ? lines.CountFitting(settings.Place.height, settings.LineSpacing) : lines.Lines.Length;
        VisibleCharacters =
            fitting == lines.Lines.Length ? text.Length
            : fitting == 0 ? 0
            : lines.Text.SourceOf(lines.Lines[fitting].Start);
    }

    /// <summary>Lays out a text and creates its quads.</summary>
    public void LayOut(string text, in TextSettings settings)
    {
        Fit(text, settings);
        IsUnfinished = false;
        if (!settings.Font.HasLetters)
            return;
        ReadOnlySpan<TextLine> shown = lines.Lines;
        if (settings.Truncates)
            shown = shown[..Math.Max(fitting, 1)];
        float top = TopOf(shown, settings);
        int run = 0;
        foreach (ref readonly TextLine line in shown)
        {
            AddLine(line, top - line.Ascent, settings, ref run);
            top -= (line.Ascent + line.Descent) * settings.LineSpacing;
        }
    }

    /// <summary>
    /// Gets the positions of all characters of a text without tags, including white space, and the position after the last one.
    /// Each rectangle is as wide as the distance to the next character and as high as the line.
    /// </summary>
    public void GetPlaces(string text, in TextSettings settings, List<Rect> places)
    {
        places.Clear();
        FindLines(text, settings);
        ReadOnlySpan<TextLine> all = lines.Lines;
        float top = settings.Place.y + TopOf(all, settings);
        for (int i = 0; i < all.Length; i++)
        {
            TextLine line = all[i];
            float height = line.Ascent + line.Descent;
            float x = settings.Place.x + StartOf(line, settings);
            for (int at = line.Start; at < line.End; x += lines.Advances[at++])
                places.Add(new(x, top - height, lines.Advances[at], height));
            // Add the end of the line, unless the line is only wrapped.
            if (i == all.Length - 1 || all[i + 1].Start > line.End)
                places.Add(new(x, top - height, 0f, height));
            top -= height * settings.LineSpacing;
        }
    }

    void FindLines(string text, in TextSettings settings) =>
        lines.Find(text, settings, settings.Wraps ? settings.Place.width : 0f);

    /// <summary>Returns the height of the first line's upper edge above the lower edge of the area.</summary>
    static float TopOf(ReadOnlySpan<TextLine> shown, in TextSettings settings)
    {
        float height = settings.Place.height;
        float free = height > 0f ? height - TextLines.HeightOf(shown, settings.LineSpacing) : 0f;
        return height - free * ((int)settings.Alignment / 3) * 0.5f;
    }

    /// <summary>Returns the distance of a line from the left edge of the area.</summary>
    static float StartOf(in TextLine line, in TextSettings settings)
    {
        float free = settings.Place.width > 0f ? settings.Place.width - line.Width : 0f;
        return free * ((int)settings.Alignment % 3) * 0.5f;
    }

    /// <param name="foot">The height of the baseline above the lower edge of the area.</param>
    /// <param name="run">The index of the run in which the line starts, or of an earlier run.</param>
    void AddLine(in TextLine line, float foot, in TextSettings settings, ref int run)
    {
        ReadOnlySpan<char> chars = lines.Text.Chars;
        ReadOnlySpan<TextRun> runs = CollectionsMarshal.AsSpan(lines.Text.Runs);
        ReadOnlySpan<float> advances = lines.Advances;
        float x = StartOf(line, settings);
        foot = MathF.Round(foot * settings.PixelsPerUnit);
        for (int at = line.Start; at < line.End; )
        {
            while (run + 1 < runs.Length && runs[run + 1].Start <= at)
                run++;
            var pen = new TextPen(runs[run], settings);
            int end = run + 1 < runs.Length ? Math.Min(runs[run + 1].Start, line.End) : line.End;
            for (; at < end; at++)
            {
                // The second half of a surrogate pair was drawn together with the first.
                if (!char.IsLowSurrogate(chars[at]) || at == 0 || !char.IsHighSurrogate(chars[at - 1]))
                    Add(pen, chars, at, x, foot);
                x += advances[at];
            }
        }
    }

    void Add(in TextPen pen, ReadOnlySpan<char> chars, int at, float x, float foot)
    {
        if (quads.Count == MostQuads)
            return;
        int source = lines.Text.SourceOf(at);
        if (pen.Run.IsIcon)
        {
            quads.Add(pen.Icon(source, x, foot - pen.Run.Size * IconDepth * pen.PixelsPerUnit));
            return;
        }
        int character = char.IsSurrogate(chars[at]) ? TextLines.CharacterAt(chars, at, out _) : chars[at];
        ref readonly Letter letter = ref pen.Font[character];
        if (letter.IsBlank)
            return;
        IsUnfinished |= !pen.TryDraw(letter, source, x, foot, out TextQuad quad);
        quads.Add(quad);
    }
}
