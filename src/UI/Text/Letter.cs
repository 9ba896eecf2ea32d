namespace Engine.UI;

/// <summary>What a font has for a character.</summary>
/// <param name="Typeface">Null when no font has it: then its place stays empty.</param>
/// <param name="Advance">How far the next letter stands from it, as a part of the font size.</param>
/// <param name="IsBlank">It is white space, which takes a place but is not drawn.</param>
readonly record struct Letter(Typeface? Typeface, ushort Glyph, float Advance, bool IsBlank);
