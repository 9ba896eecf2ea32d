using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>Displays a texture from the atlas in an <see cref="Image"/>.</summary>
public sealed class ImageAgent : SubTextureAgent
{
    const float UsualPixelsPerUnit = 100f;

    public override Vector2Int GetSize() => SizeOf(GetComponent<Image>());

    public override void BeforePackTexture(Texture texture)
    {
        if (GetComponent<Image>() is { } image && texture is Texture2D picture)
            image.sprite = new(picture, new(0f, 0f, picture.width, picture.height), Vector2.zero);
    }

    public override void AfterPackTexture(Texture texture)
    {
        if (GetComponent<Image>() is not { } image)
            return;
        // Adjust the pixels per unit, so that layouts get the size of the original texture.
        float pixelsPerUnit = UsualPixelsPerUnit * position.width / texture.width;
        var part = new Rect(position.x, position.y, position.width, position.height);
        image.sprite = new(textureAtlas!.texture2D, part, Vector2.zero, pixelsPerUnit);
    }

    private protected override RectInt? FindShown(TextureAtlas atlas) =>
        GetComponent<Image>()?.sprite is { } sprite && sprite.texture == atlas.texture2D
            ? new((int)sprite.rect.x, (int)sprite.rect.y, (int)sprite.rect.width, (int)sprite.rect.height)
            : null;

    private protected override Vector2Int SizeFor(Texture texture)
    {
        Vector2Int size = GetSize();
        if (GetComponent<Image>() is not { } image || size.x <= 0 || size.y <= 0)
            return size;
        // Tiles have the size of the texture, independent of the size of the image.
        if (image.type == ImageType.Tiled)
            return new(texture.width, texture.height);
        float across = (float)size.x / texture.width,
            along = (float)size.y / texture.height;
        // Keep the aspect ratio of the texture: layouts and images with preserveAspect depend on it.
        bool keepsShape = image is { preserveAspect: true, type: ImageType.Simple or ImageType.Filled };
        float scale = MathF.Min(keepsShape ? MathF.Min(across, along) : MathF.Max(across, along), 1f);
        return new((int)MathF.Round(texture.width * scale), (int)MathF.Round(texture.height * scale));
    }
}
