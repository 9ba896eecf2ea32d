using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>
/// Puts into words what the overloads of a function take, for the error when none fits: "(host: str, port: int) or (url: str)".
/// </summary>
static class Forms
{
    public static string Of(Function function) => string.Join(" or ", function.Overloads.Select(Of).Distinct());

    static string Of(Overload overload)
    {
        var types = overload.Method.Parameters.Skip(overload.TakesReceiver ? 1 : 0).Select(parameter => WordFor(parameter.Type));
        var parameters = overload.Parameters.Zip(
            types,
            (parameter, type) => parameter.Name + (type is null ? "" : ": " + type) + (parameter.Default is null ? "" : " = ...")
        );
        return $"({string.Join(", ", parameters)})";
    }

    /// <summary>What scripts call a type; null for those that only their converter knows, and for callables.</summary>
    static string? WordFor(ITypeSymbol type)
    {
        if (Attributes.Find(type, Attributes.Type) is { } attribute)
            return attribute.Name().Split('.').Last();
        if (type is IArrayTypeSymbol { ElementType.SpecialType: SpecialType.System_Byte } or { Name: "ReadOnlySpan" })
            return "bytes";
        return type.SpecialType switch
        {
            SpecialType.System_String => "str",
            SpecialType.System_Boolean => "bool",
            SpecialType.System_Single or SpecialType.System_Double => "float",
            >= SpecialType.System_SByte and <= SpecialType.System_UInt64 => "int",
            _ => null,
        };
    }
}
