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
    (string Text, EmojiData? Icons, bool IsRich, float Size) lastEmojiInput;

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
            MarkTextChanged();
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
            var input = (text, _EmojiData, supportRichText, EmojiSize * fontSize);
            if (lastEmojiInput != input)
                (lastEmojiInput, field) = (input, GetEmojiStr(text, icons));
            return field;
        }
    } = "";

    public override Material? defaultMaterial => (_EmojiData.Exists() ? _EmojiData.Material : null) ?? base.defaultMaterial;

    protected override string displayedText => emojiText;

    // Use the full text. A shortened text would never request more space again.
    protected override string measuredText => _AutoCut ? GetEmojiStr(base.text) : emojiText;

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
        return GetSizeForWidth(str, maxWidth);
    }

    /// <summary>Returns the size of a text without line wrapping. The height is limited to a maximum.</summary>
    public Vector2 GetPreferredSizeByHeight(string str, float maxHeight)
    {
        if (HotFix.Replaces(29, out Vector2 result, this, str, maxHeight))
            return result;
        return GetSizeForHeight(str, maxHeight);
    }

    /// <summary>
    /// Replaces each icon in a text, such as [%3], with a tag that reserves space for it. The text is returned unchanged if
    /// <see cref="_EmojiData"/> is null or tags are disabled.
    /// </summary>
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
        ReadOnlySpan<TextQuad> quads = CreateQuads();
        int lastVertex = (int)(MaskProgress * quads.Length * 4);
        Span<UIVertex> vertices = stackalloc UIVertex[4];
        int icon = 0;
        for (int i = 0; i < quads.Length && i * 4 <= lastVertex && lastVertex >= 0; i++)
        {
            quads[i].Write(vertices);
            while (icon < icons.Count && icons[icon].Source < quads[i].Source)
                icon++;
            if (icon < icons.Count && icons[icon].Source == quads[i].Source)
                SetIconVertices(icons[icon].Icon, vertices);
            // An icon appears with its first vertex, a character with its last one.
            else if (i * 4 + 3 > lastVertex)
                continue;
            vh.AddQuad(vertices);
        }
    }

    /// <summary>Returns the icon placeholder, such as "[%3]", that starts at an index, or null if there is none.</summary>
    internal static string? GetIconTag(string text, int index)
    {
        if (string.CompareOrdinal(text, index, "[%", 0, 2) != 0)
            return null;
        int end = index + 2;
        while (end < text.Length && char.IsAsciiDigit(text[end]))
            end++;
        return end > index + 2 && end < text.Length && text[end] == ']' ? text[index..(end + 1)] : null;
    }

    [GeneratedRegex(@"\[%[0-9]+\]")]
    private static partial Regex IconPattern { get; }

    /// <param name="positions">Receives the positions of the icons' tags and the icon numbers.</param>
    string GetEmojiStr(string str, List<(int Source, int Icon)>? positions)
    {
        positions?.Clear();
        if (HotFix.Replaces(32, out string result, this, str))
        {
            if (positions is not null && _EmojiData.Exists() && supportRichText)
                FindIcons(str, result, positions);
            return result;
        }
        if (!_EmojiData.Exists() || !supportRichText)
            return str;
        string tag = string.Create(CultureInfo.InvariantCulture, $"<quad size={EmojiSize * fontSize} width=0.5 height=0.5 />");
        int lengthChange = 0;
        return IconPattern.Replace(
            str,
            icon =>
            {
                positions?.Add((icon.Index + lengthChange, GetIconNumber(icon)));
                lengthChange += tag.Length - icon.Length;
                return tag;
            }
        );
    }

    /// <summary>
    /// Finds the tags of the icons in a text that a hot fix has created. The tags can be different ones or at other positions.
    /// </summary>
    static void FindIcons(string str, string result, List<(int Source, int Icon)> positions)
    {
        int index = -1;
        foreach (Match icon in IconPattern.Matches(str))
            if ((index = result.IndexOf("<quad", index + 1, StringComparison.Ordinal)) >= 0)
                positions.Add((index, GetIconNumber(icon)));
            else
                break;
    }

    /// <summary>Returns the number of an icon. A number that is too large for an int returns 0.</summary>
    static int GetIconNumber(Match icon)
    {
        _ = int.TryParse(icon.ValueSpan[2..^1], NumberStyles.None, CultureInfo.InvariantCulture, out int number);
        return number;
    }

    void SetIconVertices(int number, Span<UIVertex> vertices)
    {
        var info = default(EmojiInfo);
        if (!_EmojiData!.TryGetEmojiInfo(number, ref info))
            return;
        vertices.Reverse();
        vertices[0].uv1 = new(info.x, info.y, 0f, 0f);
        vertices[1].uv1 = new(info.x + info.size, info.y, 0f, 0f);
        vertices[2].uv1 = new(info.x + info.size, info.y + info.size, 0f, 0f);
        vertices[3].uv1 = new(info.x, info.y + info.size, 0f, 0f);
    }
}
