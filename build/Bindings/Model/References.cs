using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>
/// Finds the fields through which a C# object keeps Python objects alive. The cycle collector must visit these fields: handles,
/// objects that implement IPyReferences, collections of both, and callbacks, which may wrap a script function.
/// </summary>
static class References
{
    const string Handle = Attributes.Namespace + ".PyObject";
    const string Interface = Attributes.Namespace + ".IPyReferences";

    /// <summary>Returns the names of these fields or their properties in the class itself, without base classes.</summary>
    public static IReadOnlyList<string> Of(INamedTypeSymbol type) =>
        [
            .. Fields(type)
                .Where(field => field.Type.TypeKind == TypeKind.Delegate || Keeps(field.Type))
                .Select(field => (field.AssociatedSymbol ?? field).Name),
        ];

    /// <summary>Determines whether instances can be part of a reference cycle. Base classes are included.</summary>
    public static bool Any(INamedTypeSymbol? type) =>
        type is not null && ((IsMarked(type) && Of(type).Count > 0) || Any(type.BaseType));

    /// <summary>
    /// Returns the unmarked classes with handles that the cycle collector cannot visit: types of fields, and base classes.
    /// </summary>
    public static IEnumerable<ITypeSymbol> Hiding(INamedTypeSymbol type)
    {
        foreach (IFieldSymbol field in Fields(type).Where(field => !Keeps(field.Type)))
            if ((ElementOf(field.Type) ?? field.Type) is var part && HasHandles(part))
                yield return part;
        for (INamedTypeSymbol? parent = type.BaseType; parent is not null; parent = parent.BaseType)
            if (HasHandles(parent))
                yield return parent;
    }

    public static bool IsHandle(ITypeSymbol? type) => type is not null && (Is(type, Handle) || IsHandle(type.BaseType));

    /// <summary>
    /// Determines whether a field of this type keeps Python objects alive. Objects of marked classes do not: Python manages
    /// their lifetime, and a PyHold, which extends it, is a handle.
    /// </summary>
    static bool Keeps(ITypeSymbol type) =>
        !IsMarked(type)
        && (
            IsHandle(type)
            || Is(type, Interface)
            || type.AllInterfaces.Any(parent => Is(parent, Interface))
            || (ElementOf(type) is { } element && (Keeps(element) || IsEntryOfHandles(element)))
        );

    static bool IsEntryOfHandles(ITypeSymbol type) =>
        type is INamedTypeSymbol { Name: "KeyValuePair" } entry && entry.TypeArguments.Any(Keeps);

    static bool HasHandles(ITypeSymbol type) =>
        !IsMarked(type) && Fields(type).Any(field => IsHandle(ElementOf(field.Type) ?? field.Type));

    static IEnumerable<IFieldSymbol> Fields(ITypeSymbol type) =>
        type.GetMembers().OfType<IFieldSymbol>().Where(field => !field.IsStatic);

    /// <summary>Returns the element type of a collection, or null for other types.</summary>
    static ITypeSymbol? ElementOf(ITypeSymbol type) =>
        type
            .AllInterfaces.Append(type as INamedTypeSymbol)
            .FirstOrDefault(parent => parent?.ConstructedFrom.SpecialType == SpecialType.System_Collections_Generic_IEnumerable_T)
            ?.TypeArguments[0];

    static bool IsMarked(ITypeSymbol type) => Attributes.Find(type, Attributes.Type) is not null;

    static bool Is(ITypeSymbol type, string name) =>
        type.WithNullableAnnotation(NullableAnnotation.None).ToDisplayString() == name;
}
