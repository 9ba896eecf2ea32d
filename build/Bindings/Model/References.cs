using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>
/// Finds the fields through which a C# object keeps Python objects alive, which the cycle collector must see: handles, parts
/// that show theirs, collections of both, and callbacks, which may be made of a script's function.
/// </summary>
static class References
{
    const string Handle = Attributes.Namespace + ".PyObject";
    const string Interface = Attributes.Namespace + ".IPyReferences";

    /// <summary>The fields of the class itself, by the names that its code uses.</summary>
    public static IReadOnlyList<string> Of(INamedTypeSymbol type) =>
        [
            .. Fields(type)
                .Where(field => field.Type.TypeKind == TypeKind.Delegate || Keeps(field.Type))
                .Select(field => (field.AssociatedSymbol ?? field).Name),
        ];

    /// <summary>Whether instances can be part of a cycle, base classes included.</summary>
    public static bool Any(INamedTypeSymbol? type) =>
        type is not null && ((IsMarked(type) && Of(type).Count > 0) || Any(type.BaseType));

    /// <summary>The unmarked classes whose handles nobody would see: parts of a marked class, and its bases.</summary>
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
    /// An object of a marked class does not count: Python keeps it by itself, and a PyHold on it is a handle.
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

    /// <summary>What a collection holds; null for anything else.</summary>
    static ITypeSymbol? ElementOf(ITypeSymbol type) =>
        type
            .AllInterfaces.Append(type as INamedTypeSymbol)
            .FirstOrDefault(parent => parent?.ConstructedFrom.SpecialType == SpecialType.System_Collections_Generic_IEnumerable_T)
            ?.TypeArguments[0];

    static bool IsMarked(ITypeSymbol type) => Attributes.Find(type, Attributes.Type) is not null;

    static bool Is(ITypeSymbol type, string name) =>
        type.WithNullableAnnotation(NullableAnnotation.None).ToDisplayString() == name;
}
