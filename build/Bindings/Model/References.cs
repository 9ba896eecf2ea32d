using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>Finds the fields through which a C# object keeps Python objects alive, which the cycle collector must see.</summary>
static class References
{
    const string Handle = Attributes.Namespace + ".PyObject";
    const string Interface = Attributes.Namespace + ".IPyReferences";

    /// <summary>The fields of the class itself, by the names that its code uses.</summary>
    public static IReadOnlyList<string> Of(INamedTypeSymbol type) =>
        [
            .. type.GetMembers()
                .OfType<IFieldSymbol>()
                .Where(field => !field.IsStatic && Keeps(field.Type))
                .Select(field => (field.AssociatedSymbol ?? field).Name),
        ];

    /// <summary>Whether the class writes the visit itself.</summary>
    public static bool VisitsByHand(INamedTypeSymbol type) =>
        type.Interfaces.Any(parent => parent.ToDisplayString() == Interface);

    /// <summary>Whether instances can be part of a cycle, base classes included.</summary>
    public static bool Any(INamedTypeSymbol? type) =>
        type is not null && (VisitsByHand(type) || Of(type).Count > 0 || Any(type.BaseType));

    public static bool IsHandle(ITypeSymbol? type) =>
        type is not null && (type.ToDisplayString() == Handle || IsHandle(type.BaseType));

    /// <summary>
    /// An object of a marked class does not count: Python keeps it by itself, and a PyHold on it is a handle.
    /// </summary>
    static bool Keeps(ITypeSymbol type)
    {
        if (Attributes.Find(type, Attributes.Type) is not null)
            return false;
        if (
            IsHandle(type)
            || type.ToDisplayString() == Interface
            || type.AllInterfaces.Any(parent => parent.ToDisplayString() == Interface)
        )
            return true;
        return type.AllInterfaces.Any(parent =>
            parent.ConstructedFrom.SpecialType == SpecialType.System_Collections_Generic_IEnumerable_T
            && (Keeps(parent.TypeArguments[0]) || IsEntryOfHandles(parent.TypeArguments[0]))
        );
    }

    static bool IsEntryOfHandles(ITypeSymbol type) =>
        type is INamedTypeSymbol { Name: "KeyValuePair" } entry && entry.TypeArguments.Any(Keeps);
}
