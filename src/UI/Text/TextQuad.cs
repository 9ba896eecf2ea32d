namespace Engine.UI;

/// <summary>A displayed character, or the area of an icon.</summary>
/// <param name="Source">The index of the character in the laid-out text, or of the tag for an icon.</param>
/// <param name="Place">The rectangle in the label's local space.</param>
/// <param name="Texels">The area in the label's texture, in texels. If it is empty, nothing is drawn.</param>
/// <param name="Color">The color in the format of <see cref="UIVertex.color"/>.</param>
public readonly record struct TextQuad(int Source, Rect Place, RectInt Texels, uint Color)
{
    /// <summary>Writes the four vertices: upper left, upper right, lower right, lower left.</summary>
    public void Write(Span<UIVertex> corners)
    {
        Vector2 texel = GlyphAtlas.TexelSize;
        float left = Texels.x * texel.x,
            bottom = Texels.y * texel.y;
        float right = left + Texels.width * texel.x,
            top = bottom + Texels.height * texel.y;
        // Write the last vertex first, so that the bounds of the span are checked only once.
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
