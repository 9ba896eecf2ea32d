using System.Globalization;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Bindings.Model;

/// <summary>The values of parameters that a call may leave out.</summary>
static class Defaults
{
    /// <summary>The C# expression for the value; null for a parameter that is required.</summary>
    public static string? Of(IParameterSymbol parameter)
    {
        if (!parameter.HasExplicitDefaultValue)
            return null;
        string type = parameter.Type.ToDisplayString(Conversions.FullName);
        return parameter.ExplicitDefaultValue switch
        {
            null => $"default({type})",
            string text => SymbolDisplay.FormatLiteral(text, quote: true),
            bool yes => yes ? "true" : "false",
            float.PositiveInfinity => "float.PositiveInfinity",
            double.PositiveInfinity => "double.PositiveInfinity",
            double.NaN => "double.NaN",
            float number => number.ToString("R", CultureInfo.InvariantCulture) + "f",
            double number => number.ToString("R", CultureInfo.InvariantCulture) + "d",
            var number => $"({type})({Convert.ToString(number, CultureInfo.InvariantCulture)})",
        };
    }
}
