using System.Runtime.InteropServices;
using System.Text;
using Engine;
using Engine.UI;

namespace Ambrix.XMultilanguage;

// Shortens texts that do not fit into their element.
public sealed partial class MultiLanguageText
{
    const string Ellipsis = "...";

    (string Text, TextSettings Settings, EmojiData? Icons) lastCutInput;
    string cutText = "";

    /// <summary>
    /// Gets or sets whether a text that does not fit into the element is shortened and ends with "...". The text of an input
    /// field is never shortened.
    /// </summary>
    [Stored]
    public bool _AutoCut
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>
    /// Gets the displayed text, which is shortened to the size of the element if <see cref="_AutoCut"/> is set. Sets the full
    /// text.
    /// </summary>
    public override string text
    {
        get
        {
            Vector2 size = rectTransform.rect.size;
            // Do not shorten the text of an input field, which can scroll.
            if (!_AutoCut || !truncates || size.x <= 0f || size.y <= 0f)
                return base.text;
            var input = (base.text, GetGenerationSettings(size), _EmojiData);
            if (lastCutInput != input)
                (lastCutInput, cutText) = (input, CutToFit(base.text, input.Item2));
            return cutText;
        }
        set => base.text = value;
    }

    string CutToFit(string source, in TextSettings settings)
    {
        if (Fits(source, settings))
            return source;
        var (parts, tags) = Split(source);
        // Binary search for the number of parts that fit. It is less than the number of all parts, and may be zero.
        int low = 0,
            high = parts.Count;
        while (high - low > 1)
        {
            int middle = (low + high) / 2;
            if (Fits(Shorten(source, CollectionsMarshal.AsSpan(parts)[..middle], tags), settings))
                low = middle;
            else
                high = middle;
        }
        return low == 0 ? Ellipsis : Shorten(source, CollectionsMarshal.AsSpan(parts)[..low], tags);
    }

    bool Fits(string candidate, in TextSettings settings)
    {
        string displayedText = GetEmojiStr(candidate);
        generator.MeasureVisible(displayedText, settings);
        return generator.VisibleCharacters == displayedText.Length;
    }

    /// <summary>
    /// Splits a text into parts that can only be removed as a whole, which are characters and icons, and into tags, which are all
    /// kept.
    /// </summary>
    (List<Range> Parts, List<Range> Tags) Split(string source)
    {
        var ends = new Dictionary<int, int>();
        if (supportRichText)
            foreach (var (openingTag, end) in TagPairs)
                SetDic(source, openingTag, end, ends);
        var tagEnds = ends.ToDictionary(tag => tag.Value + 1, tag => tag.Key + 1);
        Dictionary<int, int> iconEnds =
            supportRichText && _EmojiData.Exists()
                ? IconPattern.Matches(source).ToDictionary(icon => icon.Index, icon => icon.Index + icon.Length)
                : [];
        List<Range> parts = [],
            tags = [];
        for (int i = 0, next; i < source.Length; i = next)
        {
            bool isTag = tagEnds.TryGetValue(i, out next);
            if (!isTag && !iconEnds.TryGetValue(i, out next))
                next = i + (char.IsSurrogatePair(source, i) ? 2 : 1);
            (isTag ? tags : parts).Add(i..next);
        }
        return (parts, tags);
    }

    static string Shorten(string source, ReadOnlySpan<Range> keptParts, List<Range> tags)
    {
        int end = keptParts[^1].End.Value;
        StringBuilder result = new StringBuilder(source, 0, end, end + Ellipsis.Length).Append(Ellipsis);
        foreach (Range tag in tags)
            if (tag.Start.Value >= end)
                result.Append(source.AsSpan(tag));
        return result.ToString();
    }
}
