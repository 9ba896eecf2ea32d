using System.Text;
using System.Text.RegularExpressions;
using Ambrix.XMultilanguage;
using Engine.Events;

namespace Engine.UI;

/// <summary>Hears which link was clicked; both are empty when it was none.</summary>
public delegate void OnUrlCallBack(string url, string name);

/// <summary>
/// A text with links, written as &lt;link=URL&gt;NAME&lt;/link&gt;, that can appear letter by letter. A link gets its colour when the text
/// is set.
/// </summary>
[ScriptApi]
public sealed partial class HyperLinkText : Label, IPointerClickHandler
{
    internal const string LinkEnd = "</link>";

    readonly List<HyperlinkInfo> links = [];
    string? hyperlinkText;
    int selectedLink = -1;
    OnUrlCallBack? callBack;

    /// <summary>Kept for scripts.</summary>
    public EmojiData? _EmojiData;

    public Color HyperLinkColor;

    /// <summary>The colour of the link that was clicked last.</summary>
    public Color HyperLinkSelectColor;

    /// <summary>As it was set, with its links.</summary>
    public override string text
    {
        get => base.text;
        set
        {
            base.text = value;
            // The same text may have its colours changed.
            hyperlinkText = null;
            NoteText();
        }
    }

    /// <summary>How much of the text is seen, from 0 to 1.</summary>
    [Stored("_MaskProgress")]
    public float MaskProgress
    {
        get;
        set => Set(ref field, value);
    } = 1f;

    protected override string shownText => hyperlinkText ??= ShowLinks(text);

    public void SetUrlCallBack(OnUrlCallBack? callback) => callBack = callback;

    public void ClearHyperLinkSelect()
    {
        if (selectedLink >= 0)
            SelectLink(-1);
    }

    /// <summary>The text without tags and white space; links stay as they are.</summary>
    public string GetPureStr(string str) => MultiLanguageText.WithoutBlanks(MultiLanguageText.WithoutTags(str));

    /// <summary>What is drawn of the text: no tags, no white space.</summary>
    public string GetCurHyperLinkPureStr() => GetPureStr(shownText);

    /// <summary>The size of a text that goes on in the next line at a width.</summary>
    public Vector2 GetPreferredSizeByWidth(string str, float maxWidth) => SizeWithin(str, maxWidth);

    /// <summary>The size of a text that may not be higher than this.</summary>
    public Vector2 GetPreferredSizeByHeight(string str, float maxHeight) => SizeBelow(str, maxHeight);

    public void OnPointerClick(PointerEventData eventData)
    {
        rectTransform.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 point);
        HyperlinkInfo? link = links.Find(link => link.Boxes.Exists(box => box.Contains(point)));
        if (link is not null && link.Index != selectedLink)
            SelectLink(link.Index);
        callBack?.Invoke(link?.Url ?? "", link?.ShowName ?? "");
    }

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        ReadOnlySpan<TextQuad> quads = LayOut();
        // A letter appears as a whole.
        int shown = Math.Clamp((int)(MaskProgress * quads.Length * 4 + 1) / 4, 0, quads.Length);
        quads = quads[..shown];
        AddQuads(vh, quads);
        foreach (HyperlinkInfo link in links)
            link.FindBoxes(quads);
    }

    [GeneratedRegex("<link=(?<url>.+?)>(?<name>.+?)" + LinkEnd, RegexOptions.Singleline)]
    private static partial Regex _RuleStr { get; }

    void SelectLink(int index)
    {
        selectedLink = index;
        NoteText();
    }

    /// <summary>The text with a colour in the place of each link.</summary>
    string ShowLinks(string given)
    {
        links.Clear();
        if (!supportRichText)
            return given;
        var result = new StringBuilder();
        int done = 0;
        // Behind the last end there are no links, and thousands of beginnings would each be searched to the end of the text.
        int last = given.LastIndexOf(LinkEnd, StringComparison.Ordinal);
        foreach (Match match in _RuleStr.Matches(last < 0 ? "" : given[..(last + LinkEnd.Length)]))
        {
            Color color = links.Count == selectedLink ? HyperLinkSelectColor : HyperLinkColor;
            result.Append(given, done, match.Index - done).Append("<color=#").Append(color.ToHex()).Append('>');
            string name = match.Groups["name"].Value;
            links.Add(
                new(
                    links.Count,
                    MultiLanguageText.WithoutTags(match.Groups["url"].Value),
                    MultiLanguageText.WithoutTags(name),
                    result.Length,
                    result.Length + name.Length
                )
            );
            result.Append(name).Append("</color>");
            done = match.Index + match.Length;
        }
        return result.Append(given, done, given.Length - done).ToString();
    }

    /// <summary>A link of the text, whose name stands between two places of what is shown.</summary>
    sealed record HyperlinkInfo(int Index, string Url, string ShowName, int Start, int End)
    {
        /// <summary>Where it is hit: the letters with the gaps between them.</summary>
        public List<Rect> Boxes { get; } = [];

        public void FindBoxes(ReadOnlySpan<TextQuad> quads)
        {
            Boxes.Clear();
            foreach (ref readonly TextQuad quad in quads)
            {
                if (quad.Source < Start || quad.Source >= End)
                    continue;
                Rect place = quad.Place;
                // Further to the left a new line has begun.
                float left = Boxes is [.., var last] && last.xMax < place.xMin ? last.xMax : place.xMin;
                Boxes.Add(Rect.MinMaxRect(left, place.yMin, place.xMax, place.yMax));
            }
        }
    }
}
