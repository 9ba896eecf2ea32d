using Microsoft.CodeAnalysis.CSharp;

namespace Bindings.Emission;

/// <summary>Formats strings as C# literals.</summary>
static class Literals
{
    public static string Quote(string? text) => text is null ? "null" : SymbolDisplay.FormatLiteral(text, quote: true);

    /// <summary>Returns a UTF-8 literal. Its address never changes, so the interpreter may keep a pointer to it.</summary>
    public static string QuoteUtf8(string? text) => text is null ? "default" : Quote(text) + "u8";
}
