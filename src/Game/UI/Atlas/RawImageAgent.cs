/*
 * Shows a packed image by pointing the element at the whole atlas texture and narrowing uvRect to
 * the agent's area, then reads uvRect back to tell which area is on display.
 */
using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>Displays a texture from the atlas in a <see cref="RawImage"/>.</summary>
public sealed class RawImageAgent : SubTextureAgent
{
    public override Vector2Int GetSize() => GetDisplayedSize(GetComponent<RawImage>());

    public override void BeforePackTexture(Texture texture)
    {
        // Resets uvRect as well, because it may still select just a part of the atlas.
        if (GetComponent<RawImage>() is { } image)
            (image.texture, image.uvRect) = (texture, new(0f, 0f, 1f, 1f));
    }

    public override void AfterPackTexture(Texture texture)
    {
        if (GetComponent<RawImage>() is not { } image)
            return;
        // PackTexture sets textureAtlas and position before it calls this method.
        Texture atlas = textureAtlas!.texture;
        float width = atlas.width,
            height = atlas.height;
        image.texture = atlas;
        image.uvRect = new(position.x / width, position.y / height, position.width / width, position.height / height);
    }

    private protected override RectInt? FindDisplayedArea(TextureAtlas atlas)
    {
        if (GetComponent<RawImage>() is not { } image || image.texture != atlas.texture)
            return null;
        Rect uvRect = image.uvRect;
        return new(ToTexels(uvRect.x), ToTexels(uvRect.y), ToTexels(uvRect.width), ToTexels(uvRect.height));

        // Rounding removes float error, so the result can equal position exactly: 100 / 1024
        // becomes 100 again. The width also serves y and height because the atlas is square.
        int ToTexels(float fraction) => (int)MathF.Round(fraction * atlas.texture.width);
    }
}
