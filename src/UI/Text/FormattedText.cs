using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Parses a text with tags into the displayed characters and their formatting. A tag without its counterpart is treated as text.
/// Tags of different types may overlap.
/// </summary>
sealed class FormattedText
{
    /// <summary>The placeholder character for an icon. Lines may be wrapped next to it.</summary>
    const char IconPlaceholder = '\uFFFC';

    readonly List<TextTag> tags = [];
    string source = "";
    char[] characters = [];
    int[] sourceIndices = [];

    // The formatting before each tag, which its closing tag restores.
    TextRun[] previousRuns = [];
    int length;
    bool isPlain;

    public List<TextRun> Runs { get; } = [];

    public ReadOnlySpan<char> Characters => isPlain ? source : characters.AsSpan(0, length);

    /// <summary>Returns the index in the original text, including tags, of a character in <see cref="Characters"/>.</summary>
    public int GetSourceIndex(int index) => isPlain ? index : sourceIndices[index];

    public void Parse(string text, in TextSettings settings)
    {
        source = text;
        Runs.Clear();
        Runs.Add(new(0, settings.Size, settings.Color.ToRgba32(), IsBold: false, IsItalic: false, IsIcon: false));
        isPlain = !settings.IsRich || !FindTags(text);
        if (isPlain)
            return;
        if (characters.Length < text.Length)
            (characters, sourceIndices) = (new char[text.Length], new int[text.Length]);
        length = 0;
        int position = 0;
        if (previousRuns.Length < tags.Count)
            previousRuns = new TextRun[tags.Count];
        foreach (ref readonly TextTag tag in CollectionsMarshal.AsSpan(tags))
        {
            if (tag.Partner < 0)
                continue;
            AddCharacters(position, tag.Start);
            position = tag.Start + tag.Length;
            ApplyTag(tag, settings);
        }
        AddCharacters(position, text.Length);
    }

    /// <summary>Finds all tags. Returns false if there are none.</summary>
    bool FindTags(string text)
    {
        tags.Clear();
        Span<int> openTags = [-1, -1, -1, -1];
        for (int position = text.IndexOf('<'); position >= 0; position = FindNextBracket(text, position))
        {
            if (!TextTag.TryRead(text.AsSpan(position), out TextTag tag))
                continue;
            tag.Start = position;
            tag.Partner = -1;
            int index = tags.Count;
            if (tag.Kind == TagKind.Icon)
                tag.Partner = index;
            else if (!tag.IsClosing)
            {
                // Until the closing tag is found, store the index of the previous open tag.
                tag.Partner = -2 - openTags[(int)tag.Kind];
                openTags[(int)tag.Kind] = index;
            }
            else if (openTags[(int)tag.Kind] is >= 0 and var partner)
            {
                tag.Partner = partner;
                ref TextTag openingTag = ref CollectionsMarshal.AsSpan(tags)[partner];
                openTags[(int)tag.Kind] = -2 - openingTag.Partner;
                openingTag.Partner = partner;
            }
            tags.Add(tag);
        }
        return tags.Count > 0;
    }

    static int FindNextBracket(string text, int position) => text.IndexOf('<', position + 1);

    void AddCharacters(int start, int end)
    {
        source.AsSpan(start, end - start).CopyTo(characters.AsSpan(length));
        for (int i = start; i < end; i++)
            sourceIndices[length++] = i;
    }

    void ApplyTag(in TextTag tag, in TextSettings settings)
    {
        TextRun run = Runs[^1] with { Start = length };
        if (tag.Kind == TagKind.Icon)
        {
            AddRun(run with { Size = tag.Size > 0f ? tag.Size : run.Size, IsIcon = true });
            (characters[length], sourceIndices[length]) = (IconPlaceholder, tag.Start);
            length++;
            AddRun(run with { Start = length });
            return;
        }
        if (!tag.IsClosing)
            previousRuns[tag.Partner] = run;
        TextRun previous = previousRuns[tag.Partner];
        Color tint = tag.Color;
        tint.a *= settings.Color.a;
        AddRun(
            tag.Kind switch
            {
                TagKind.Color => run with { Color = tag.IsClosing ? previous.Color : tint.ToRgba32() },
                TagKind.Size => run with { Size = tag.IsClosing ? previous.Size : tag.Size },
                TagKind.Bold => run with { IsBold = !tag.IsClosing || previous.IsBold },
                _ => run with { IsItalic = !tag.IsClosing || previous.IsItalic },
            }
        );
    }

    void AddRun(in TextRun run)
    {
        if (Runs[^1].Start == run.Start)
            Runs[^1] = run;
        else
            Runs.Add(run);
    }
}
