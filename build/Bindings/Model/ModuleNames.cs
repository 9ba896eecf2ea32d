using System.Runtime.CompilerServices;
using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>Stores which modules of an assembly use snake_case names. Types follow the naming of their module.</summary>
sealed class ModuleNames
{
    /// <summary>The value of PyNaming.SnakeCase.</summary>
    const int SnakeCase = 1;

    static readonly ConditionalWeakTable<Compilation, ModuleNames> cache = new();

    readonly List<string> snakeCased = [];

    ModuleNames(Compilation compilation) => Search(compilation.Assembly.GlobalNamespace);

    public static ModuleNames Of(Compilation compilation) => cache.GetValue(compilation, made => new(made));

    /// <summary>Determines whether a module, or the module of a type, uses snake_case names for methods.</summary>
    public bool UsesSnakeCase(string name) => snakeCased.Any(module => name == module || name.StartsWith(module + "."));

    void Search(INamespaceSymbol space)
    {
        foreach (INamespaceSymbol inner in space.GetNamespaceMembers())
            Search(inner);
        foreach (INamedTypeSymbol type in space.GetTypeMembers())
            if (
                type.IsStatic
                && Attributes.Find(type, Attributes.Module) is { } module
                && module.Named<int>("Naming") == SnakeCase
            )
                snakeCased.Add(module.Name());
    }
}
