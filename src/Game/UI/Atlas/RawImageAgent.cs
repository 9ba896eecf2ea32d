using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>Displays a texture from the atlas in a <see cref="RawImage"/>.</summary>
public sealed class RawImageAgent : SubTextureAgent
{
    public override Vector2Int GetSize() => SizeOf(GetComponent<RawImage>());

    public override void BeforePackTexture(Texture texture)
    {
        if (GetComponent<RawImage>() is { } image)
            (image.texture, image.uvRect) = (texture, new(0f, 0f, 1f, 1f));
    }

    public override void AfterPackTexture(Texture texture)
    {
        if (GetComponent<RawImage>() is not { } image)
            return;
        Texture atlas = textureAtlas!.texture;
        float width = atlas.width,
            height = atlas.height;
        image.texture = atlas;
        image.uvRect = new(position.x / width, position.y / height, position.width / width, position.height / height);
    }

    private protected override RectInt? FindShown(TextureAtlas atlas)
    {
        if (GetComponent<RawImage>() is not { } image || image.texture != atlas.texture)
            return null;
        Rect part = image.uvRect;
        return new(Texels(part.x), Texels(part.y), Texels(part.width), Texels(part.height));

        int Texels(float share) => (int)MathF.Round(share * atlas.texture.width);
    }
}
