namespace Engine.UI;

/// <summary>A displayed character, or the area of an icon.</summary>
/// <param name="Source">The index of the character in the laid-out text, or of the tag for an icon.</param>
/// <param name="Area">The rectangle in the label's local space.</param>
/// <param name="Texels">The area in the label's texture, in texels. If it is empty, nothing is drawn.</param>
/// <param name="Color">The color in the format of <see cref="UIVertex.color"/>.</param>
public readonly record struct TextQuad(int Source, Rect Area, RectInt Texels, uint Color)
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
        corners[3] = CreateVertex(Area.xMin, Area.yMin, left, bottom);
        corners[0] = CreateVertex(Area.xMin, Area.yMax, left, top);
        corners[1] = CreateVertex(Area.xMax, Area.yMax, right, top);
        corners[2] = CreateVertex(Area.xMax, Area.yMin, right, bottom);
    }

    UIVertex CreateVertex(float x, float y, float u, float v) =>
        new()
        {
            position = new(x, y, 0f),
            color = Color,
            uv0 = new(u, v, 0f, 0f),
        };
}
