using System.Globalization;
using System.Text.RegularExpressions;
using Ambrix.AssetBundles;
using Engine;
using Engine.UI;
using ScriptHost;

namespace Ambrix.XMultilanguage;

/// <summary>
/// The game's label. Scripts give it its text in the player's language, [%3] in it is the icon number 3, and it can appear letter by
/// letter. A text that is too long can end with "...".
/// </summary>
[ScriptApi]
public sealed partial class MultiLanguageText : Label
{
    readonly List<(int Source, int Icon)> icons = [];
    (string Text, EmojiData? Icons, bool IsRich, float Size) replaced;

    /// <summary>What scripts know the text by.</summary>
    public string _multiLanguageTextID = "";

    /// <summary>What they know its colours by.</summary>
    public string _ColorAreaKey = "";

    /// <summary>Free for scripts.</summary>
    public string? _md5;

    /// <inheritdoc cref="_md5"/>
    [NotStored]
    public AssetOperationHandle? prefab_op;

    /// <summary>How large icons are, compared with the letters.</summary>
    [Stored]
    public float EmojiSize
    {
        get;
        set => Set(ref field, value);
    } = 1f;

    /// <summary>Without it there are no icons.</summary>
    [Stored]
    public EmojiData? _EmojiData
    {
        get;
        set
        {
            field = value;
            NoteText();
            SetMaterialDirty();
        }
    }

    /// <summary>How much of the text is seen, from 0 to 1.</summary>
    [Stored("_MaskProgress")]
    public float MaskProgress
    {
        get;
        set => Set(ref field, value);
    } = 1f;

    /// <summary>The text with a tag in the place of each icon, as it is drawn.</summary>
    [NoVAzaviz]
    public string emojiText
    {
        get
        {
            var now = (text, _EmojiData, supportRichText, EmojiSize * fontSize);
            if (replaced != now)
                (replaced, field) = (now, GetEmojiStr(text, icons));
            return field;
        }
    } = "";

    public override Material? defaultMaterial => (_EmojiData.Exists() ? _EmojiData.Material : null) ?? base.defaultMaterial;

    protected override string shownText => emojiText;

    // Or else a text that was cut once would never ask for more room again.
    protected override string wantedText => _AutoCut ? GetEmojiStr(base.text) : emojiText;

    public override void OnCreate()
    {
        if (HotFix.Replaces(26, this))
            return;
        if (VAzavizEnv.isInited && (_multiLanguageTextID != "" || _ColorAreaKey != ""))
            VAzavizEnv.PyCall("ui_api", "ChangeUITextContent", this, _multiLanguageTextID, _ColorAreaKey);
        base.OnCreate();
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(33, this))
            return;
        base.OnDestroy();
    }

    /// <summary>The size of a text that goes on in the next line at a width.</summary>
    public Vector2 GetPreferredSizeByWidth(string str, float maxWidth)
    {
        if (HotFix.Replaces(28, out Vector2 result, this, str, maxWidth))
            return result;
        return SizeWithin(str, maxWidth);
    }

    /// <summary>The size of a text that may not be higher than this.</summary>
    public Vector2 GetPreferredSizeByHeight(string str, float maxHeight)
    {
        if (HotFix.Replaces(29, out Vector2 result, this, str, maxHeight))
            return result;
        return SizeBelow(str, maxHeight);
    }

    /// <summary>Puts a tag that keeps a place free for an icon where a text names one.</summary>
    public string GetEmojiStr(string str) => GetEmojiStr(str, null);

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        if (HotFix.Replaces(30, this, vh))
            return;
        if (!_EmojiData.Exists() && MaskProgress == 1f)
        {
            base.OnPopulateMesh(vh);
            return;
        }
        ReadOnlySpan<TextQuad> quads = LayOut();
        int last = (int)(MaskProgress * quads.Length * 4);
        Span<UIVertex> corners = stackalloc UIVertex[4];
        int icon = 0;
        for (int i = 0; i < quads.Length && i * 4 <= last && last >= 0; i++)
        {
            quads[i].Write(corners);
            while (icon < icons.Count && icons[icon].Source < quads[i].Source)
                icon++;
            if (icon < icons.Count && icons[icon].Source == quads[i].Source)
                ShowIcon(icons[icon].Icon, corners);
            // An icon appears with its first corner, a letter with its last one.
            else if (i * 4 + 3 > last)
                continue;
            vh.AddQuad(corners);
        }
    }

    /// <summary>What names an icon at a place of a text; null when nothing does there.</summary>
    internal static string? IconAt(string text, int at)
    {
        if (string.CompareOrdinal(text, at, "[%", 0, 2) != 0)
            return null;
        int end = at + 2;
        while (end < text.Length && char.IsAsciiDigit(text[end]))
            end++;
        return end > at + 2 && end < text.Length && text[end] == ']' ? text[at..(end + 1)] : null;
    }

    [GeneratedRegex(@"\[%[0-9]+\]")]
    private static partial Regex IconPattern { get; }

    /// <param name="found">Gets the places of the icons' tags, and the icons that belong there.</param>
    string GetEmojiStr(string str, List<(int Source, int Icon)>? found)
    {
        found?.Clear();
        if (HotFix.Replaces(32, out string result, this, str))
        {
            if (found is not null && _EmojiData.Exists() && supportRichText)
                FindIcons(str, result, found);
            return result;
        }
        if (!_EmojiData.Exists() || !supportRichText)
            return str;
        string tag = string.Create(CultureInfo.InvariantCulture, $"<quad size={EmojiSize * fontSize} width=0.5 height=0.5 />");
        int longer = 0;
        return IconPattern.Replace(
            str,
            icon =>
            {
                found?.Add((icon.Index + longer, NumberOf(icon)));
                longer += tag.Length - icon.Length;
                return tag;
            }
        );
    }

    /// <summary>A script has put other tags in the place of the icons, or the same ones elsewhere.</summary>
    static void FindIcons(string str, string shown, List<(int Source, int Icon)> found)
    {
        int at = -1;
        foreach (Match icon in IconPattern.Matches(str))
            if ((at = shown.IndexOf("<quad", at + 1, StringComparison.Ordinal)) >= 0)
                found.Add((at, NumberOf(icon)));
            else
                break;
    }

    /// <summary>A number that is too large for one stands for the first icon.</summary>
    static int NumberOf(Match icon)
    {
        _ = int.TryParse(icon.ValueSpan[2..^1], NumberStyles.None, CultureInfo.InvariantCulture, out int number);
        return number;
    }

    void ShowIcon(int number, Span<UIVertex> corners)
    {
        var place = default(EmojiInfo);
        if (!_EmojiData!.TryGetEmojiInfo(number, ref place))
            return;
        corners.Reverse();
        corners[0].uv1 = new(place.x, place.y, 0f, 0f);
        corners[1].uv1 = new(place.x + place.size, place.y, 0f, 0f);
        corners[2].uv1 = new(place.x + place.size, place.y + place.size, 0f, 0f);
        corners[3].uv1 = new(place.x, place.y + place.size, 0f, 0f);
    }
}
