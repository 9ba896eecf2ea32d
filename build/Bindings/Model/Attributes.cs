using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>Reads the attributes of the binding layer.</summary>
static class Attributes
{
    public const string Namespace = "Interpreter.Binding";
    public const string Module = Namespace + ".PyModuleAttribute";
    public const string Type = Namespace + ".PyTypeAttribute";
    public const string Member = Namespace + ".PyAttribute";
    public const string UnmanagedCallersOnly = "System.Runtime.InteropServices.UnmanagedCallersOnlyAttribute";
    public const string Converter = Namespace + ".PyConverterAttribute";

    public static AttributeData? Find(ISymbol symbol, string attribute) =>
        symbol.GetAttributes().FirstOrDefault(data => data.AttributeClass?.ToDisplayString() == attribute);

    public static T? GetNamedArgument<T>(this AttributeData attribute, string property) =>
        attribute.NamedArguments.FirstOrDefault(argument => argument.Key == property).Value.Value is T value ? value : default;

    /// <summary>Returns the name in scripts that the attribute of a type or module declares.</summary>
    public static string GetScriptName(this AttributeData attribute) => (string)attribute.ConstructorArguments[0].Value!;
}
