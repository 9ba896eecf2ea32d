using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Parses a text with tags into the displayed characters and their formatting. A tag without its counterpart is treated as text.
/// Tags of different types may overlap.
/// </summary>
sealed class ShownText
{
    /// <summary>The placeholder character for an icon. Lines may be wrapped next to it.</summary>
    const char Icon = '\uFFFC';

    readonly List<TextTag> tags = [];
    string source = "";
    char[] chars = [];
    int[] sources = [];

    // The formatting before each tag, which its closing tag restores.
    TextRun[] formers = [];
    int length;
    bool isPlain;

    public List<TextRun> Runs { get; } = [];

    public ReadOnlySpan<char> Chars => isPlain ? source : chars.AsSpan(0, length);

    /// <summary>Returns the index in the original text, including tags, of a character in <see cref="Chars"/>.</summary>
    public int SourceOf(int index) => isPlain ? index : sources[index];

    public void Read(string text, in TextSettings settings)
    {
        source = text;
        Runs.Clear();
        Runs.Add(new(0, settings.Size, settings.Color.ToRgba32(), IsBold: false, IsItalic: false, IsIcon: false));
        isPlain = !settings.IsRich || !FindTags(text);
        if (isPlain)
            return;
        if (chars.Length < text.Length)
            (chars, sources) = (new char[text.Length], new int[text.Length]);
        length = 0;
        int read = 0;
        if (formers.Length < tags.Count)
            formers = new TextRun[tags.Count];
        foreach (ref readonly TextTag tag in CollectionsMarshal.AsSpan(tags))
        {
            if (tag.Partner < 0)
                continue;
            Take(read, tag.Start);
            read = tag.Start + tag.Length;
            Apply(tag, settings);
        }
        Take(read, text.Length);
    }

    /// <summary>Finds all tags. Returns false if there are none.</summary>
    bool FindTags(string text)
    {
        tags.Clear();
        Span<int> open = [-1, -1, -1, -1];
        for (int at = text.IndexOf('<'); at >= 0; at = NextBracket(text, at))
        {
            if (!TextTag.TryRead(text.AsSpan(at), out TextTag tag))
                continue;
            tag.Start = at;
            tag.Partner = -1;
            int number = tags.Count;
            if (tag.Kind == TagKind.Icon)
                tag.Partner = number;
            else if (!tag.IsEnd)
            {
                // Until the closing tag is found, store the index of the previous open tag.
                tag.Partner = -2 - open[(int)tag.Kind];
                open[(int)tag.Kind] = number;
            }
            else if (open[(int)tag.Kind] is >= 0 and var partner)
            {
                tag.Partner = partner;
                ref TextTag beginning = ref CollectionsMarshal.AsSpan(tags)[partner];
                open[(int)tag.Kind] = -2 - beginning.Partner;
                beginning.Partner = partner;
            }
            tags.Add(tag);
        }
        return tags.Count > 0;
    }

    static int NextBracket(string text, int at) => text.IndexOf('<', at + 1);

    void Take(int from, int to)
    {
        source.AsSpan(from, to - from).CopyTo(chars.AsSpan(length));
        for (int i = from; i < to; i++)
            sources[length++] = i;
    }

    void Apply(in TextTag tag, in TextSettings settings)
    {
        TextRun now = Runs[^1] with { Start = length };
        if (tag.Kind == TagKind.Icon)
        {
            Add(now with { Size = tag.Size > 0f ? tag.Size : now.Size, IsIcon = true });
            (chars[length], sources[length]) = (Icon, tag.Start);
            length++;
            Add(now with { Start = length });
            return;
        }
        if (!tag.IsEnd)
            formers[tag.Partner] = now;
        TextRun former = formers[tag.Partner];
        Color tint = tag.Color;
        tint.a *= settings.Color.a;
        Add(
            tag.Kind switch
            {
                TagKind.Color => now with { Color = tag.IsEnd ? former.Color : tint.ToRgba32() },
                TagKind.Size => now with { Size = tag.IsEnd ? former.Size : tag.Size },
                TagKind.Bold => now with { IsBold = !tag.IsEnd || former.IsBold },
                _ => now with { IsItalic = !tag.IsEnd || former.IsItalic },
            }
        );
    }

    void Add(in TextRun run)
    {
        if (Runs[^1].Start == run.Start)
            Runs[^1] = run;
        else
            Runs.Add(run);
    }
}
