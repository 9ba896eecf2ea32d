using System.Globalization;
using System.Text.RegularExpressions;
using Ambrix.AssetBundles;
using Engine;
using Engine.UI;
using ScriptHost;

namespace Ambrix.XMultilanguage;

/// <summary>
/// The standard label of the game. Scripts set its text in the player's language. The text can contain icons ([%3] is icon number
/// 3), appear letter by letter, and end with "..." if it is too long.
/// </summary>
[ScriptApi]
public sealed partial class MultiLanguageText : Label
{
    readonly List<(int Source, int Icon)> icons = [];
    (string Text, EmojiData? Icons, bool IsRich, float Size) replaced;

    /// <summary>The ID with which scripts find the translated text.</summary>
    public string _multiLanguageTextID = "";

    /// <summary>The key with which scripts find the colors of the text.</summary>
    public string _ColorAreaKey = "";

    /// <summary>Not used by the text. Scripts can store a value here.</summary>
    public string? _md5;

    /// <inheritdoc cref="_md5"/>
    [NotStored]
    public AssetOperationHandle? prefab_op;

    /// <summary>Gets or sets the size of icons relative to the font size.</summary>
    [Stored]
    public float EmojiSize
    {
        get;
        set => Set(ref field, value);
    } = 1f;

    /// <summary>Gets or sets the icons that the text can contain. Without them, icon numbers are displayed as text.</summary>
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

    /// <summary>Gets or sets the visible fraction of the text, from 0 to 1.</summary>
    [Stored("_MaskProgress")]
    public float MaskProgress
    {
        get;
        set => Set(ref field, value);
    } = 1f;

    /// <summary>Gets the drawn text, in which each icon is replaced by a tag.</summary>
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

    // Use the full text. A shortened text would never request more space again.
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

    /// <summary>Returns the size of a text that is wrapped at a maximum width.</summary>
    public Vector2 GetPreferredSizeByWidth(string str, float maxWidth)
    {
        if (HotFix.Replaces(28, out Vector2 result, this, str, maxWidth))
            return result;
        return SizeWithin(str, maxWidth);
    }

    /// <summary>Returns the size of a text with a limited height.</summary>
    public Vector2 GetPreferredSizeByHeight(string str, float maxHeight)
    {
        if (HotFix.Replaces(29, out Vector2 result, this, str, maxHeight))
            return result;
        return SizeBelow(str, maxHeight);
    }

    /// <summary>Replaces each icon in a text, such as [%3], with a tag that reserves space for it.</summary>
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
            // An icon appears with its first vertex, a character with its last one.
            else if (i * 4 + 3 > last)
                continue;
            vh.AddQuad(corners);
        }
    }

    /// <summary>Returns the icon placeholder, such as "[%3]", that starts at an index, or null if there is none.</summary>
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

    /// <param name="found">Receives the positions of the icons' tags and the icon numbers.</param>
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

    /// <summary>
    /// Finds the tags of the icons in a text that a hot fix has created. The tags can be different ones or at other positions.
    /// </summary>
    static void FindIcons(string str, string shown, List<(int Source, int Icon)> found)
    {
        int at = -1;
        foreach (Match icon in IconPattern.Matches(str))
            if ((at = shown.IndexOf("<quad", at + 1, StringComparison.Ordinal)) >= 0)
                found.Add((at, NumberOf(icon)));
            else
                break;
    }

    /// <summary>Returns the number of an icon. A number that is too large for an int returns 0.</summary>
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
