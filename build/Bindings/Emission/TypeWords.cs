using Bindings.Model;
using Bindings.ScriptApi;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>Formats C# types as Python type annotations, such as "list[float]".</summary>
static class TypeWords
{
    /// <summary>Returns the annotation, or null for a type without one.</summary>
    public static string? Of(ITypeSymbol type)
    {
        string? word = Attributes.Find(type, Attributes.Type) is { } attribute
            ? attribute.Name().Split('.').Last()
            : Plain(type) ?? Composed(type);
        return word is not null && type is { IsReferenceType: true, NullableAnnotation: NullableAnnotation.Annotated }
            ? word + " | None"
            : word;
    }

    static string? Plain(ITypeSymbol type) =>
        type.SpecialType switch
        {
            SpecialType.System_String => "str",
            SpecialType.System_Boolean => "bool",
            SpecialType.System_Single or SpecialType.System_Double => "float",
            >= SpecialType.System_Char and <= SpecialType.System_UInt64 => "int",
            _ => null,
        };

    /// <summary>
    /// Returns the annotation of an array, function, exported class or generic type, including the element types.
    /// </summary>
    static string? Composed(ITypeSymbol type)
    {
        if (type is IArrayTypeSymbol array)
            return array.ElementType.SpecialType == SpecialType.System_Byte ? "bytes" : $"list[{Join([array.ElementType])}]";
        if (type is not INamedTypeSymbol named)
            return null;
        if (Attributes.Find(type, Exports.Marker) is not null || sameInScripts.Contains(type.Name))
            return type.Name;
        if (named.DelegateInvokeMethod is { } signature)
            return $"function({Join(signature.Parameters.Select(parameter => parameter.Type))})";
        string parts = Join(named.TypeArguments);
        return named switch
        {
            { IsTupleType: true } => $"tuple[{parts}]",
            { OriginalDefinition.SpecialType: SpecialType.System_Nullable_T } => parts + " | None",
            { Name: "ReadOnlySpan" } when named.TypeArguments[0].SpecialType == SpecialType.System_Byte => "bytes",
            { Name: "PyFunction" } => "function",
            { TypeArguments.Length: 1 } => $"list[{parts}]",
            { TypeArguments.Length: 2 } => $"dict[{parts}]",
            { Name: "Type" } => "client class",
            { Name: "StringBuilder" } => "str",
            { Name: "IEnumerator" } => "iterator",
            _ => null,
        };
    }

    static readonly string[] sameInScripts = ["Vector3", "Quaternion"];

    static string Join(IEnumerable<ITypeSymbol> types) => string.Join(", ", types.Select(type => Of(type) ?? "object"));
}
