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

[StoredAs(typeof(PictureValueFormat<SpritePicture, Sprite>))]
readonly record struct SpritePicture(Sprite? Value, bool IsMissing = false) : IImageReference<SpritePicture, Sprite>
{
    public bool IsLost => IsMissing || Value is not null && !(Value.Exists() && Value.texture.Exists());

    public static SpritePicture Create(Sprite? value, bool isMissing) => new(value, isMissing);
}

[StoredAs(typeof(PictureValueFormat<TexturePicture, Texture>))]
readonly record struct TexturePicture(Texture? Value, bool IsMissing = false) : IImageReference<TexturePicture, Texture>
{
    public bool IsLost => IsMissing || Value is not null && !Value.Exists();

    public static TexturePicture Create(Texture? value, bool isMissing) => new(value, isMissing);
}

/// <summary>
/// Stores a sprite or texture like any other asset. For a sprite, a file may also contain the path of a texture, which is then
/// displayed entirely.
/// </summary>
sealed class PictureValueFormat<TPicture, T> : ValueFormat<TPicture>
    where TPicture : struct, IImageReference<TPicture, T>
    where T : Object
{
    static readonly ValueFormat<T?> assetFormat = Get<T?>();

    public override void Read(ref TPicture value, JsonElement json, StoreReader reader)
    {
        if (
            typeof(T) == typeof(Sprite)
            && json.ValueKind == JsonValueKind.String
            && Resources.Load(json.GetString()!, typeof(Texture2D)) is Texture2D texture
        )
        {
            var sprite = new Sprite(texture, new(0f, 0f, texture.width, texture.height), new(0.5f, 0.5f)) { name = texture.name };
            value = TPicture.Create((T)(Object)sprite, isMissing: false);
            return;
        }
        T? asset = null;
        value = TPicture.Create(null, isMissing: true);
        assetFormat.Read(ref asset, json, reader);
        value = TPicture.Create(asset, isMissing: false);
    }

    public override void Write(TPicture value, StoreWriter writer) => assetFormat.Write(value.Value, writer);

    public override void Copy(TPicture from, ref TPicture to, CopyMap copies)
    {
        T? copied = null;
        assetFormat.Copy(from.Value, ref copied, copies);
        to = TPicture.Create(copied, from.IsMissing);
    }
}
