/*
 * Turns the default value of a C# parameter into source text that can stand in for an omitted
 * argument, independent of the culture of the build machine.
 */
using System.Globalization;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Bindings.Model;

/// <summary>Formats the default values of optional parameters.</summary>
static class DefaultValues
{
    /// <summary>Returns the C# expression for the default value, or null for a required parameter.</summary>
    public static string? GetExpression(IParameterSymbol parameter)
    {
        if (!parameter.HasExplicitDefaultValue)
            return null;
        string type = parameter.Type.ToDisplayString(Conversions.FullName);
        // The arms for infinity and NaN must precede the general ones, because "R" formats these
        // values as words that are not C# literals. Enum defaults arrive as their underlying
        // number, so the last arm casts them back, as in "(global::Color)(2)".
        return parameter.ExplicitDefaultValue switch
        {
            null => $"default({type})",
            string text => SymbolDisplay.FormatLiteral(text, quote: true),
            bool boolean => boolean ? "true" : "false",
            float.PositiveInfinity => "float.PositiveInfinity",
            double.PositiveInfinity => "double.PositiveInfinity",
            double.NaN => "double.NaN",
            float number => number.ToString("R", CultureInfo.InvariantCulture) + "f",
            double number => number.ToString("R", CultureInfo.InvariantCulture) + "d",
            var number => $"({type})({Convert.ToString(number, CultureInfo.InvariantCulture)})",
        };
    }
}
