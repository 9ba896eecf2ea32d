using Microsoft.CodeAnalysis.CSharp;

namespace Bindings.Emission;

/// <summary>Texts as C# literals.</summary>
static class Text
{
    public static string Literal(string? text) => text is null ? "null" : SymbolDisplay.FormatLiteral(text, quote: true);

    /// <summary>A UTF-8 constant that never moves; the interpreter may keep a pointer to it.</summary>
    public static string Utf8(string? text) => text is null ? "default" : Literal(text) + "u8";
}
