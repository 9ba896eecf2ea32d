namespace Engine.UI;

/// <summary>
/// Identifies the image of a glyph in the atlas by typeface, glyph, size, style and offset in a single number. Sizes are rounded
/// in steps of about 3 percent, so that a text that grows does not need new images for each pixel.
/// </summary>
readonly record struct GlyphKey(ulong Value)
{
    /// <summary>
    /// The number of horizontal offsets within a pixel. Small glyphs are drawn separately for each, because rounding to full
    /// pixels would make their spacing uneven.
    /// </summary>
    public const int SubpixelPositions = 4;

    /// <summary>
    /// The font size in pixels up to which glyphs are drawn for each offset. For larger glyphs, the difference is not visible.
    /// </summary>
    public const float MaxSubpixelSize = 40f;

    const float MinSize = 4f;
    const float MaxSize = 256f;

    /// <summary>Returns a key with the values that all glyphs of a size and style share.</summary>
    public static GlyphKey Create(float size, bool isBold, bool isItalic) =>
        new((ulong)(size * 8f) << 32 | (isBold ? 1ul << 48 : 0) | (isItalic ? 1ul << 49 : 0));

    public GlyphKey ForGlyph(Typeface typeface, ushort glyph, int subpixelPosition) =>
        new(Value | glyph | (ulong)subpixelPosition << 16 | (ulong)typeface.Id << 50);

    public ushort Glyph => (ushort)Value;

    /// <summary>Gets the horizontal offset within a pixel, in quarters of a pixel.</summary>
    public int SubpixelPosition => (int)(Value >> 16 & 0xFF);

    /// <summary>Gets the font size in pixels.</summary>
    public float Size => (Value >> 32 & 0xFFFF) / 8f;

    public bool IsBold => (Value >> 48 & 1) != 0;

    public bool IsItalic => (Value >> 49 & 1) != 0;

    /// <summary>Returns the font size at which a glyph is drawn for a size on the screen, in pixels.</summary>
    /// <param name="isOutOfRange">Whether the size is outside the supported range, so that the image must be scaled.</param>
    public static float Quantize(float size, out bool isOutOfRange)
    {
        // NaN counts as too small.
        isOutOfRange = !(size is >= MinSize and <= MaxSize);
        if (isOutOfRange)
            return size > MaxSize ? MaxSize : MinSize;
        float step = MathF.Max(MathF.ScaleB(1f, MathF.ILogB(size) - 5), 1f / 8f);
        return MathF.Round(size / step) * step;
    }

    public bool Equals(GlyphKey other) => Value == other.Value;

    public override int GetHashCode() => (int)((Value * 0x9E3779B97F4A7C15) >> 32);
}
