using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>Lets an image show a picture out of the atlas.</summary>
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
        // Layouts see it in the size that the texture itself has.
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
        // Tiles are as large as the texture, however large the image is.
        if (GetComponent<Image>() is { type: ImageType.Tiled })
            return new(texture.width, texture.height);
        if (GetComponent<Image>() is not { preserveAspect: true, type: ImageType.Simple or ImageType.Filled })
            return base.SizeFor(texture);
        // The image goes by the shape of what it is given.
        Vector2Int size = GetSize();
        float scale = Math.Min(1f, Math.Min((float)size.x / texture.width, (float)size.y / texture.height));
        return new((int)MathF.Round(texture.width * scale), (int)MathF.Round(texture.height * scale));
    }
}
