using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Lays texts out: what is seen of them as quads, a quad for each letter and each icon, none for tags and white space. It holds the last
/// one, so that one generator serves any number of labels in turn.
/// </summary>
public sealed class TextGenerator
{
    /// <summary>How far an icon reaches below the feet of the letters, as a part of its size: as Chinese letters do.</summary>
    const float IconDepth = 0.12f;

    /// <summary>More than any screen has room for. Without an end, a text from elsewhere could take seconds and gigabytes.</summary>
    const int MostQuads = 1 << 17;

    readonly TextLines lines = new();
    readonly List<TextQuad> quads = [];
    int fitting;

    public ReadOnlySpan<TextQuad> Quads => CollectionsMarshal.AsSpan(quads);

    /// <summary>How many characters of the text stand in the lines that fit, tags included: all of them when all lines do.</summary>
    public int VisibleCharacters { get; private set; }

    /// <summary>Some letters are not there yet; they will be in the next frame.</summary>
    internal bool IsUnfinished { get; private set; }

    /// <summary>The length of the longest line when none has to end.</summary>
    public float GetPreferredWidth(string text, in TextSettings settings)
    {
        lines.Find(text, settings, width: 0f);
        return lines.Width;
    }

    /// <summary>The height of all lines, which end at the width of the place.</summary>
    public float GetPreferredHeight(string text, in TextSettings settings)
    {
        FindLines(text, settings);
        return TextLines.HeightOf(lines.Lines, settings.LineSpacing);
    }

    /// <summary>Finds out how much of a text fits, and no more than that.</summary>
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

    /// <summary>Makes the quads.</summary>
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
    /// Finds the place of every character of a text without tags, white space included, and at last that behind the text: as wide as the
    /// way to the next one, as high as the line.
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
            // The end of the line itself, unless the next one only goes on with it.
            if (i == all.Length - 1 || all[i + 1].Start > line.End)
                places.Add(new(x, top - height, 0f, height));
            top -= height * settings.LineSpacing;
        }
    }

    void FindLines(string text, in TextSettings settings) =>
        lines.Find(text, settings, settings.Wraps ? settings.Place.width : 0f);

    /// <summary>How high the first line reaches above the lower edge of the place.</summary>
    static float TopOf(ReadOnlySpan<TextLine> shown, in TextSettings settings)
    {
        float height = settings.Place.height;
        float free = height > 0f ? height - TextLines.HeightOf(shown, settings.LineSpacing) : 0f;
        return height - free * ((int)settings.Alignment / 3) * 0.5f;
    }

    /// <summary>How far from the left edge of the place a line begins.</summary>
    static float StartOf(in TextLine line, in TextSettings settings)
    {
        float free = settings.Place.width > 0f ? settings.Place.width - line.Width : 0f;
        return free * ((int)settings.Alignment % 3) * 0.5f;
    }

    /// <param name="foot">How high the letters stand above the lower edge of the place.</param>
    /// <param name="run">The run that the line begins in, or one before that.</param>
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
                // The second half of a pair has been drawn with the first.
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
