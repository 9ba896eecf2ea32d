using System.Text.Json;

namespace Engine.UI;

/// <summary>
/// The sprite or texture of an element. An element without one is a rectangle in one color. An element whose sprite or texture is
/// missing or was destroyed draws nothing.
/// </summary>
interface IPicture<TSelf, T>
    where TSelf : struct
    where T : Object
{
    T? Value { get; }
    bool IsMissing { get; }

    static abstract TSelf Of(T? value, bool isMissing);
}

[StoredAs(typeof(PictureValueFormat<SpritePicture, Sprite>))]
readonly record struct SpritePicture(Sprite? Value, bool IsMissing = false) : IPicture<SpritePicture, Sprite>
{
    public bool IsLost => IsMissing || Value is not null && !(Value.Exists() && Value.texture.Exists());

    public static SpritePicture Of(Sprite? value, bool isMissing) => new(value, isMissing);
}

[StoredAs(typeof(PictureValueFormat<TexturePicture, Texture>))]
readonly record struct TexturePicture(Texture? Value, bool IsMissing = false) : IPicture<TexturePicture, Texture>
{
    public bool IsLost => IsMissing || Value is not null && !Value.Exists();

    public static TexturePicture Of(Texture? value, bool isMissing) => new(value, isMissing);
}

/// <summary>
/// Stores a sprite or texture like any other asset. For a sprite, a file may also contain the path of a texture, which is then
/// displayed entirely.
/// </summary>
sealed class PictureValueFormat<TPicture, T> : ValueFormat<TPicture>
    where TPicture : struct, IPicture<TPicture, T>
    where T : Object
{
    static readonly ValueFormat<T?> asset = Of<T?>();

    public override void Read(ref TPicture value, JsonElement json, StoreReader reader)
    {
        if (
            typeof(T) == typeof(Sprite)
            && json.ValueKind == JsonValueKind.String
            && Resources.Load(json.GetString()!, typeof(Texture2D)) is Texture2D texture
        )
        {
            var whole = new Sprite(texture, new(0f, 0f, texture.width, texture.height), new(0.5f, 0.5f)) { name = texture.name };
            value = TPicture.Of((T)(Object)whole, isMissing: false);
            return;
        }
        T? found = null;
        value = TPicture.Of(null, isMissing: true);
        asset.Read(ref found, json, reader);
        value = TPicture.Of(found, isMissing: false);
    }

    public override void Write(TPicture value, StoreWriter writer) => asset.Write(value.Value, writer);

    public override void Copy(TPicture from, ref TPicture to, CopiedObjects copies)
    {
        T? copied = null;
        asset.Copy(from.Value, ref copied, copies);
        to = TPicture.Of(copied, from.IsMissing);
    }
}
