namespace Engine.UI;

/// <summary>The glyph of a font for a character.</summary>
/// <param name="Typeface">
/// The typeface that contains the character, or null if no font contains it. An empty space is then displayed.
/// </param>
/// <param name="Advance">The distance to the next character as a fraction of the font size.</param>
/// <param name="IsBlank">Whether the character is white space, which is not drawn.</param>
readonly record struct FontGlyph(Typeface? Typeface, ushort Glyph, float Advance, bool IsBlank);
