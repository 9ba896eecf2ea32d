using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>
/// Finds the fields through which a C# object keeps Python objects alive. The cycle collector must visit these fields: handles,
/// objects that implement IPyReferences, collections of both, and callbacks, which may wrap a script function.
/// </summary>
static class HandleFields
{
    const string Handle = Attributes.Namespace + ".PyObject";
    const string Interface = Attributes.Namespace + ".IPyReferences";

    /// <summary>
    /// Returns the names of the fields of a class that the cycle collector must visit. For an auto-property, this is the name of
    /// the property. Fields of base classes are not included.
    /// </summary>
    public static IReadOnlyList<string> GetNames(INamedTypeSymbol type) =>
        [
            .. GetFields(type)
                .Where(field => field.Type.TypeKind == TypeKind.Delegate || CanKeepAlive(field.Type))
                .Select(field => (field.AssociatedSymbol ?? field).Name),
        ];

    /// <summary>Determines whether a class or one of its base classes has fields that the cycle collector must visit.</summary>
    public static bool Any(INamedTypeSymbol? type) =>
        type is not null && ((IsMarked(type) && GetNames(type).Count > 0) || Any(type.BaseType));

    /// <summary>
    /// Returns the field types and the base classes whose handles the cycle collector cannot visit because they have no
    /// [PyType].
    /// </summary>
    public static IEnumerable<ITypeSymbol> FindHiddenHandles(INamedTypeSymbol type)
    {
        foreach (IFieldSymbol field in GetFields(type).Where(field => !CanKeepAlive(field.Type)))
            if ((GetElementType(field.Type) ?? field.Type) is var fieldType && HasHandles(fieldType))
                yield return fieldType;
        for (INamedTypeSymbol? parent = type.BaseType; parent is not null; parent = parent.BaseType)
            if (HasHandles(parent))
                yield return parent;
    }

    public static bool IsHandle(ITypeSymbol? type) => type is not null && (HasName(type, Handle) || IsHandle(type.BaseType));

    /// <summary>
    /// Determines whether a field of this type keeps Python objects alive. A field with an object of a class with [PyType] does
    /// not, because Python manages the lifetime of such objects. Only a PyStrongRef extends it, which is a handle.
    /// </summary>
    static bool CanKeepAlive(ITypeSymbol type) =>
        !IsMarked(type)
        && (
            IsHandle(type)
            || HasName(type, Interface)
            || type.AllInterfaces.Any(parent => HasName(parent, Interface))
            || (GetElementType(type) is { } element && (CanKeepAlive(element) || IsEntryOfHandles(element)))
        );

    static bool IsEntryOfHandles(ITypeSymbol type) =>
        type is INamedTypeSymbol { Name: "KeyValuePair" } entry && entry.TypeArguments.Any(CanKeepAlive);

    static bool HasHandles(ITypeSymbol type) =>
        !IsMarked(type) && GetFields(type).Any(field => IsHandle(GetElementType(field.Type) ?? field.Type));

    static IEnumerable<IFieldSymbol> GetFields(ITypeSymbol type) =>
        type.GetMembers().OfType<IFieldSymbol>().Where(field => !field.IsStatic);

    /// <summary>Returns the element type of a collection, or null for other types.</summary>
    static ITypeSymbol? GetElementType(ITypeSymbol type) =>
        type
            .AllInterfaces.Append(type as INamedTypeSymbol)
            .FirstOrDefault(parent => parent?.ConstructedFrom.SpecialType == SpecialType.System_Collections_Generic_IEnumerable_T)
            ?.TypeArguments[0];

    static bool IsMarked(ITypeSymbol type) => Attributes.Find(type, Attributes.Type) is not null;

    static bool HasName(ITypeSymbol type, string name) =>
        type.WithNullableAnnotation(NullableAnnotation.None).ToDisplayString() == name;
}
