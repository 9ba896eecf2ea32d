namespace Engine;

/// <summary>A collection of named sprites that share a texture. The asset packer creates it from directories of images.</summary>
[ScriptApi]
public sealed class SpriteAtlas : SettingsAsset
{
    /// <summary>The name of a sprite and its region of the texture in pixels.</summary>
    [Stored]
    internal sealed class Entry
    {
        public string name = "";
        public Rect rect;
    }

    readonly Dictionary<string, Sprite> sprites = [];

    [Stored]
    Texture2D? texture;

    [Stored]
    List<Entry> entries = [];

    public SpriteAtlas() { }

    internal SpriteAtlas(Texture2D texture, List<Entry> entries) => (this.texture, this.entries) = (texture, entries);

    /// <summary>Returns the sprite with a name, or null if there is none.</summary>
    public Sprite? GetSprite(string name)
    {
        if (sprites.TryGetValue(name, out Sprite? sprite) && sprite.Exists())
            return sprite;
        if (!texture.Exists() || entries.Find(candidate => candidate.name == name) is not { } entry)
            return null;
        return sprites[name] = new(texture, entry.rect, new(0.5f, 0.5f)) { name = name };
    }
}
