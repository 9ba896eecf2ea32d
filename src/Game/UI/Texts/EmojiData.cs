using Engine;

namespace Ambrix.XMultilanguage;

/// <summary>A texture with icons for texts, and the position of each icon.</summary>
[ScriptApi]
public sealed class EmojiData : SettingsAsset
{
    static readonly int textureProperty = Shader.PropertyToID("_EmojiTex");

    /// <summary>The icons, by their numbers.</summary>
    public EmojiInfo[] EmojiArr = [];

    public Texture2D? sheet;

    readonly HashSet<int> missingIcons = [];

    /// <summary>Gets the material that draws characters and the icons of this texture; null until its shader is loaded.</summary>
    internal Material? Material
    {
        get
        {
            if (!field.Exists() && Shader.Find("UI/TextWithIcons") is { } shader)
            {
                field = new(shader) { neverStored = true };
                if (sheet.Exists())
                    field.SetTexture(textureProperty, sheet);
            }
            return field;
        }
    }

    /// <summary>Gets the position of an icon. Returns false and an empty position if there is no icon with this number.</summary>
    public bool TryGetEmojiInfo(int index, ref EmojiInfo info)
    {
        bool exists = (uint)index < (uint)EmojiArr.Length;
        info = exists ? EmojiArr[index] : default;
        if (!exists && missingIcons.Add(index))
            Debug.LogWarning($"{name} has no icon {index}. Texts show an empty space instead.", this);
        return exists;
    }
}

/// <summary>The lower left corner and the size of an icon, as fractions of the texture's size.</summary>
[ScriptApi]
[Stored]
public struct EmojiInfo
{
    public float x;
    public float y;
    public float size;
}
