namespace Engine.UI;

/// <summary>A drawn letter, or the place of an icon.</summary>
/// <param name="Source">The index of its character in the text that was laid out, for an icon that of its tag.</param>
/// <param name="Place">The rectangle around it, in the label's own space.</param>
/// <param name="Texels">Its part of the label's texture, in texels; without a size nothing is seen there.</param>
/// <param name="Color">As <see cref="UIVertex.color"/>.</param>
public readonly record struct TextQuad(int Source, Rect Place, RectInt Texels, uint Color)
{
    /// <summary>The four corners: upper left, upper right, lower right, lower left.</summary>
    public void Write(Span<UIVertex> corners)
    {
        Vector2 texel = GlyphAtlas.TexelSize;
        float left = Texels.x * texel.x,
            bottom = Texels.y * texel.y;
        float right = left + Texels.width * texel.x,
            top = bottom + Texels.height * texel.y;
        // The last one first: then the others are known to be there.
        corners[3] = Corner(Place.xMin, Place.yMin, left, bottom);
        corners[0] = Corner(Place.xMin, Place.yMax, left, top);
        corners[1] = Corner(Place.xMax, Place.yMax, right, top);
        corners[2] = Corner(Place.xMax, Place.yMin, right, bottom);
    }

    UIVertex Corner(float x, float y, float u, float v) =>
        new()
        {
            position = new(x, y, 0f),
            color = Color,
            uv0 = new(u, v, 0f, 0f),
        };
}
