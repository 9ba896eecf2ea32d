namespace Engine.UI;

/// <summary>
/// The looks of a letter in the atlas, in one number. Sizes go in steps of at most a thirtieth, so that a text that grows does not need
/// a new picture of each letter for every pixel.
/// </summary>
readonly record struct GlyphKey(ulong Value)
{
    /// <summary>Small letters are drawn for each quarter of a pixel, or else they would stand unevenly.</summary>
    public const int Phases = 4;

    /// <summary>From this size on it is not seen whether a letter stands right on its quarter.</summary>
    public const float LargestPhased = 40f;

    const float Smallest = 4f;
    const float Largest = 256f;

    /// <summary>What the letters of one typeface, size and style have in common.</summary>
    public static GlyphKey Of(float size, bool isBold, bool isItalic) =>
        new((ulong)(size * 8f) << 32 | (isBold ? 1ul << 48 : 0) | (isItalic ? 1ul << 49 : 0));

    public GlyphKey With(Typeface typeface, ushort glyph, int phase) =>
        new(Value | glyph | (ulong)phase << 16 | (ulong)typeface.Number << 50);

    public ushort Glyph => (ushort)Value;

    /// <summary>How many quarters of a pixel the letter begins to the right of one.</summary>
    public int Phase => (int)(Value >> 16 & 0xFF);

    /// <summary>The font size in pixels.</summary>
    public float Size => (Value >> 32 & 0xFFFF) / 8f;

    public bool IsBold => (Value >> 48 & 1) != 0;

    public bool IsItalic => (Value >> 49 & 1) != 0;

    /// <summary>The size that is drawn for a size on the screen, in pixels.</summary>
    /// <param name="isLimit">No smaller or no larger ones are drawn, so the letter has to be stretched.</param>
    public static float Quantized(float size, out bool isLimit)
    {
        // What is not a number counts as too small.
        isLimit = !(size is >= Smallest and <= Largest);
        if (isLimit)
            return size > Largest ? Largest : Smallest;
        float step = MathF.Max(MathF.ScaleB(1f, MathF.ILogB(size) - 5), 1f / 8f);
        return MathF.Round(size / step) * step;
    }

    public bool Equals(GlyphKey other) => Value == other.Value;

    public override int GetHashCode() => (int)((Value * 0x9E3779B97F4A7C15) >> 32);
}
