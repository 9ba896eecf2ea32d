using System.Runtime.InteropServices;
using System.Text;
using Engine;
using Engine.UI;

namespace Ambrix.XMultilanguage;

// Shortens texts that do not fit into their element.
public sealed partial class MultiLanguageText
{
    const string Ellipsis = "...";

    (string Given, TextSettings Settings, EmojiData? Icons) cutFor;
    string cut = "";

    /// <summary>Gets or sets whether a text that does not fit into the element is shortened and ends with "...".</summary>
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
            var now = (base.text, GetGenerationSettings(size), _EmojiData);
            if (cutFor != now)
                (cutFor, cut) = (now, Cut(base.text, now.Item2));
            return cut;
        }
        set => base.text = value;
    }

    string Cut(string given, in TextSettings settings)
    {
        if (Fits(given, settings))
            return given;
        var (parts, tags) = Split(given);
        // Binary search for the number of parts that fit. It is less than the number of all parts, and may be zero.
        int least = 0,
            most = parts.Count;
        while (most - least > 1)
        {
            int middle = (least + most) / 2;
            if (Fits(Shorten(given, CollectionsMarshal.AsSpan(parts)[..middle], tags), settings))
                least = middle;
            else
                most = middle;
        }
        return least == 0 ? Ellipsis : Shorten(given, CollectionsMarshal.AsSpan(parts)[..least], tags);
    }

    bool Fits(string cut, in TextSettings settings)
    {
        string shown = GetEmojiStr(cut);
        generator.Fit(shown, settings);
        return generator.VisibleCharacters == shown.Length;
    }

    /// <summary>
    /// Splits a text into parts that can only be removed as a whole, which are characters and icons, and into tags, which are all
    /// kept.
    /// </summary>
    (List<Range> Parts, List<Range> Tags) Split(string given)
    {
        var ends = new Dictionary<int, int>();
        if (supportRichText)
            foreach (var (beginning, end) in TagPairs)
                SetDic(given, beginning, end, ends);
        var tagEnds = ends.ToDictionary(tag => tag.Value + 1, tag => tag.Key + 1);
        Dictionary<int, int> iconEnds =
            supportRichText && _EmojiData.Exists()
                ? IconPattern.Matches(given).ToDictionary(icon => icon.Index, icon => icon.Index + icon.Length)
                : [];
        List<Range> parts = [],
            tags = [];
        for (int i = 0, next; i < given.Length; i = next)
        {
            bool isTag = tagEnds.TryGetValue(i, out next);
            if (!isTag && !iconEnds.TryGetValue(i, out next))
                next = i + (char.IsSurrogatePair(given, i) ? 2 : 1);
            (isTag ? tags : parts).Add(i..next);
        }
        return (parts, tags);
    }

    static string Shorten(string given, ReadOnlySpan<Range> kept, List<Range> tags)
    {
        int end = kept[^1].End.Value;
        StringBuilder result = new StringBuilder(given, 0, end, end + Ellipsis.Length).Append(Ellipsis);
        foreach (Range tag in tags)
            if (tag.Start.Value >= end)
                result.Append(given.AsSpan(tag));
        return result.ToString();
    }
}
