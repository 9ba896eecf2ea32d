using System.Text;
using System.Text.RegularExpressions;
using Ambrix.XMultilanguage;
using Engine.Events;

namespace Engine.UI;

/// <summary>
/// Called when a text was clicked, with the URL and the name of the link. Both are empty if there is no link at that point.
/// </summary>
public delegate void OnUrlCallBack(string url, string name);

/// <summary>
/// A text with links, written as &lt;link=URL&gt;NAME&lt;/link&gt;. It can appear letter by letter. Set the colors of links
/// before the text.
/// </summary>
[ScriptApi]
public sealed partial class HyperLinkText : Label, IPointerClickHandler
{
    internal const string LinkEnd = "</link>";

    readonly List<HyperlinkInfo> links = [];
    string? hyperlinkText;
    int selectedLink = -1;
    OnUrlCallBack? callBack;

    /// <summary>Not used by the text. Scripts can store a value here.</summary>
    public EmojiData? _EmojiData;

    public Color HyperLinkColor;

    /// <summary>The color of the link that was clicked last.</summary>
    public Color HyperLinkSelectColor;

    /// <summary>Gets or sets the original text with its link tags.</summary>
    public override string text
    {
        get => base.text;
        set
        {
            base.text = value;
            // The colors of links may have changed, so update the text even if it is the same.
            hyperlinkText = null;
            MarkTextChanged();
        }
    }

    /// <summary>Gets or sets the visible fraction of the text, from 0 to 1.</summary>
    [Stored("_MaskProgress")]
    public float MaskProgress
    {
        get;
        set => Set(ref field, value);
    } = 1f;

    protected override string displayedText => hyperlinkText ??= ReplaceLinkTags(text);

    public void SetUrlCallBack(OnUrlCallBack? callback) => callBack = callback;

    public void ClearHyperLinkSelect()
    {
        if (selectedLink >= 0)
            SelectLink(-1);
    }

    /// <summary>Returns a text without formatting tags and white space. Link tags are kept.</summary>
    public string GetPureStr(string str) => MultiLanguageText.RemoveWhiteSpace(MultiLanguageText.RemoveTags(str));

    /// <summary>Returns the drawn characters: the current text without tags and white space.</summary>
    public string GetCurHyperLinkPureStr() => GetPureStr(displayedText);

    /// <summary>Returns the size of a text that is wrapped at a maximum width.</summary>
    public Vector2 GetPreferredSizeByWidth(string str, float maxWidth) => GetSizeForWidth(str, maxWidth);

    /// <summary>Returns the size of a text without line wrapping. The height is limited to a maximum.</summary>
    public Vector2 GetPreferredSizeByHeight(string str, float maxHeight) => GetSizeForHeight(str, maxHeight);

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
        ReadOnlySpan<TextQuad> quads = CreateQuads();
        // Characters appear as a whole.
        int visibleCount = Math.Clamp((int)(MaskProgress * quads.Length * 4 + 1) / 4, 0, quads.Length);
        quads = quads[..visibleCount];
        AddQuads(vh, quads);
        foreach (HyperlinkInfo link in links)
            link.FindBoxes(quads);
    }

    [GeneratedRegex("<link=(?<url>.+?)>(?<name>.+?)" + LinkEnd, RegexOptions.Singleline)]
    private static partial Regex _RuleStr { get; }

    void SelectLink(int index)
    {
        selectedLink = index;
        MarkTextChanged();
    }

    /// <summary>Replaces the tags of each link with color tags.</summary>
    string ReplaceLinkTags(string source)
    {
        links.Clear();
        if (!supportRichText)
            return source;
        var result = new StringBuilder();
        int copiedLength = 0;
        // Search only up to the last closing tag. Otherwise each of possibly thousands of unclosed opening tags would be searched
        // to the end of the text.
        int lastEnd = source.LastIndexOf(LinkEnd, StringComparison.Ordinal);
        foreach (Match match in _RuleStr.Matches(lastEnd < 0 ? "" : source[..(lastEnd + LinkEnd.Length)]))
        {
            Color color = links.Count == selectedLink ? HyperLinkSelectColor : HyperLinkColor;
            result.Append(source, copiedLength, match.Index - copiedLength).Append("<color=#").Append(color.ToHex()).Append('>');
            string name = match.Groups["name"].Value;
            links.Add(
                new(
                    links.Count,
                    MultiLanguageText.RemoveTags(match.Groups["url"].Value),
                    MultiLanguageText.RemoveTags(name),
                    result.Length,
                    result.Length + name.Length
                )
            );
            result.Append(name).Append("</color>");
            copiedLength = match.Index + match.Length;
        }
        return result.Append(source, copiedLength, source.Length - copiedLength).ToString();
    }

    /// <summary>A link. <c>Start</c> and <c>End</c> are the limits of its name in the displayed text.</summary>
    sealed record HyperlinkInfo(int Index, string Url, string ShowName, int Start, int End)
    {
        /// <summary>Gets the clickable areas: the characters and the gaps between them.</summary>
        public List<Rect> Boxes { get; } = [];

        public void FindBoxes(ReadOnlySpan<TextQuad> quads)
        {
            Boxes.Clear();
            foreach (ref readonly TextQuad quad in quads)
            {
                if (quad.Source < Start || quad.Source >= End)
                    continue;
                Rect bounds = quad.Area;
                // A character further to the left starts a new line.
                float left = Boxes is [.., var last] && last.xMax < bounds.xMin ? last.xMax : bounds.xMin;
                Boxes.Add(Rect.MinMaxRect(left, bounds.yMin, bounds.xMax, bounds.yMax));
            }
        }
    }
}
