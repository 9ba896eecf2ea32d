using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>Displays a texture from the atlas in an <see cref="Image"/>.</summary>
public sealed class ImageAgent : SubTextureAgent
{
    const float DefaultPixelsPerUnit = 100f;

    public override Vector2Int GetSize() => GetDisplayedSize(GetComponent<Image>());

    public override void BeforePackTexture(Texture texture)
    {
        if (GetComponent<Image>() is { } image && texture is Texture2D texture2D)
            image.sprite = new(texture2D, new(0f, 0f, texture2D.width, texture2D.height), Vector2.zero);
    }

    public override void AfterPackTexture(Texture texture)
    {
        if (GetComponent<Image>() is not { } image)
            return;
        // Adjust the pixels per unit, so that layouts get the size of the original texture.
        float pixelsPerUnit = DefaultPixelsPerUnit * position.width / texture.width;
        var spriteRect = new Rect(position.x, position.y, position.width, position.height);
        image.sprite = new(textureAtlas!.texture2D, spriteRect, Vector2.zero, pixelsPerUnit);
    }

    private protected override RectInt? FindDisplayedArea(TextureAtlas atlas) =>
        GetComponent<Image>()?.sprite is { } sprite && sprite.texture == atlas.texture2D
            ? new((int)sprite.rect.x, (int)sprite.rect.y, (int)sprite.rect.width, (int)sprite.rect.height)
            : null;

    private protected override Vector2Int GetPackedSize(Texture texture)
    {
        Vector2Int size = GetSize();
        if (GetComponent<Image>() is not { } image || size.x <= 0 || size.y <= 0)
            return size;
        // Tiles have the size of the texture, independent of the size of the image.
        if (image.type == ImageType.Tiled)
            return new(texture.width, texture.height);
        float scaleX = (float)size.x / texture.width,
            scaleY = (float)size.y / texture.height;
        // Keep the aspect ratio of the texture: layouts and images with preserveAspect depend on it.
        bool keepsAspectRatio = image is { preserveAspect: true, type: ImageType.Simple or ImageType.Filled };
        float scale = MathF.Min(keepsAspectRatio ? MathF.Min(scaleX, scaleY) : MathF.Max(scaleX, scaleY), 1f);
        return new((int)MathF.Round(texture.width * scale), (int)MathF.Round(texture.height * scale));
    }
}
