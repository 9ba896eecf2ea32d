using System.Text.Json;

namespace Engine.UI;

/// <summary>
/// The sprite or texture of an element. An element without one is a rectangle in one color. An element whose sprite or texture is
/// missing or was destroyed draws nothing.
/// </summary>
interface IImageReference<TSelf, T>
    where TSelf : struct
    where T : Object
{
    T? Value { get; }
    bool IsMissing { get; }

    static abstract TSelf Create(T? value, bool isMissing);
}

[StoredAs(typeof(ImageReferenceFormat<SpriteReference, Sprite>))]
readonly record struct SpriteReference(Sprite? Value, bool IsMissing = false) : IImageReference<SpriteReference, Sprite>
{
    public bool IsUnavailable => IsMissing || Value is not null && !(Value.Exists() && Value.texture.Exists());

    public static SpriteReference Create(Sprite? value, bool isMissing) => new(value, isMissing);
}

[StoredAs(typeof(ImageReferenceFormat<TextureReference, Texture>))]
readonly record struct TextureReference(Texture? Value, bool IsMissing = false) : IImageReference<TextureReference, Texture>
{
    public bool IsUnavailable => IsMissing || Value is not null && !Value.Exists();

    public static TextureReference Create(Texture? value, bool isMissing) => new(value, isMissing);
}

/// <summary>
/// Stores a sprite or texture like any other asset. For a sprite, a file may also contain the path of a texture, which is then
/// displayed entirely.
/// </summary>
sealed class ImageReferenceFormat<TReference, T> : ValueFormat<TReference>
    where TReference : struct, IImageReference<TReference, T>
    where T : Object
{
    static readonly ValueFormat<T?> assetFormat = Get<T?>();

    public override void Read(ref TReference value, JsonElement json, StoreReader reader)
    {
        if (
            typeof(T) == typeof(Sprite)
            && json.ValueKind == JsonValueKind.String
            && Resources.Load(json.GetString()!, typeof(Texture2D)) is Texture2D texture
        )
        {
            var sprite = new Sprite(texture, new(0f, 0f, texture.width, texture.height), new(0.5f, 0.5f)) { name = texture.name };
            value = TReference.Create((T)(Object)sprite, isMissing: false);
            return;
        }
        T? asset = null;
        value = TReference.Create(null, isMissing: true);
        assetFormat.Read(ref asset, json, reader);
        value = TReference.Create(asset, isMissing: false);
    }

    public override void Write(TReference value, StoreWriter writer) => assetFormat.Write(value.Value, writer);

    public override void Copy(TReference from, ref TReference to, CopyMap copies)
    {
        T? copiedAsset = null;
        assetFormat.Copy(from.Value, ref copiedAsset, copies);
        to = TReference.Create(copiedAsset, from.IsMissing);
    }
}
