namespace Engine.UI;

/// <summary>A part of a text with the same formatting, which ends at the start of the next run.</summary>
readonly record struct TextRun(int Start, float Size, uint Color, bool IsBold, bool IsItalic, bool IsIcon);
