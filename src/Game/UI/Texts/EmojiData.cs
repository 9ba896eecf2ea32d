using Engine;

namespace Ambrix.XMultilanguage;

/// <summary>A sheet of icons for texts, and where each of them lies on it.</summary>
[ScriptApi]
public sealed class EmojiData : SettingsAsset
{
    static readonly int sheetName = Shader.PropertyToID("_EmojiTex");

    /// <summary>The icons by their numbers.</summary>
    public EmojiInfo[] EmojiArr = [];

    public Texture2D? sheet;

    readonly HashSet<int> missed = [];

    /// <summary>Draws letters and the icons of this sheet; null until its shader is there.</summary>
    internal Material? Material
    {
        get
        {
            if (!field.Exists() && Shader.Find("UI/TextWithIcons") is { } shader)
            {
                field = new(shader) { neverStored = true };
                if (sheet.Exists())
                    field.SetTexture(sheetName, sheet);
            }
            return field;
        }
    }

    /// <summary>False, and no place at all, for a number that the sheet does not have.</summary>
    public bool TryGetEmojiInfo(int index, ref EmojiInfo info)
    {
        bool isThere = (uint)index < (uint)EmojiArr.Length;
        info = isThere ? EmojiArr[index] : default;
        if (!isThere && missed.Add(index))
            Debug.LogWarning($"{name} has no icon {index}; its place in texts stays empty", this);
        return isThere;
    }
}

/// <summary>The lower left corner and the edge of an icon on its sheet, as parts of that.</summary>
[ScriptApi]
[Stored]
public struct EmojiInfo
{
    public float x;
    public float y;
    public float size;
}
