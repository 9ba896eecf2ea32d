namespace Engine.UI;

/// <summary>A part of a text that looks the same throughout, up to the start of the next one.</summary>
readonly record struct TextRun(int Start, float Size, uint Color, bool IsBold, bool IsItalic, bool IsIcon);
