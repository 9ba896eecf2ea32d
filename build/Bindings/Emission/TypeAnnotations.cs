using Bindings.Model;
using Bindings.ScriptApi;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>Formats C# types as Python type annotations, such as "list[float]".</summary>
static class TypeAnnotations
{
    /// <summary>Returns the annotation, or null for a type without one.</summary>
    public static string? Get(ITypeSymbol type)
    {
        string? annotation = Attributes.Find(type, Attributes.Type) is { } attribute
            ? attribute.GetScriptName().Split('.').Last()
            : GetPrimitive(type) ?? GetComposed(type);
        return annotation is not null && type is { IsReferenceType: true, NullableAnnotation: NullableAnnotation.Annotated }
            ? annotation + " | None"
            : annotation;
    }

    static string? GetPrimitive(ITypeSymbol type) =>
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
    static string? GetComposed(ITypeSymbol type)
    {
        if (type is IArrayTypeSymbol array)
            return array.ElementType.SpecialType == SpecialType.System_Byte ? "bytes" : $"list[{Join([array.ElementType])}]";
        if (type is not INamedTypeSymbol named)
            return null;
        if (Attributes.Find(type, ExportedTypes.Marker) is not null || mathTypes.Contains(type.Name))
            return type.Name;
        if (named.DelegateInvokeMethod is { } signature)
            return $"function({Join(signature.Parameters.Select(parameter => parameter.Type))})";
        string arguments = Join(named.TypeArguments);
        return named switch
        {
            { IsTupleType: true } => $"tuple[{arguments}]",
            { OriginalDefinition.SpecialType: SpecialType.System_Nullable_T } => arguments + " | None",
            { Name: "ReadOnlySpan" } when named.TypeArguments[0].SpecialType == SpecialType.System_Byte => "bytes",
            { Name: "PyFunction" } => "function",
            { TypeArguments.Length: 1 } => $"list[{arguments}]",
            { TypeArguments.Length: 2 } => $"dict[{arguments}]",
            { Name: "Type" } => "client class",
            { Name: "StringBuilder" } => "str",
            { Name: "IEnumerator" } => "iterator",
            _ => null,
        };
    }

    static readonly string[] mathTypes = ["Vector3", "Quaternion"];

    static string Join(IEnumerable<ITypeSymbol> types) => string.Join(", ", types.Select(type => Get(type) ?? "object"));
}
