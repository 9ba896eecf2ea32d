using System.Runtime.CompilerServices;
using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>Knows the naming habit of each module of an assembly, which its types follow.</summary>
sealed class ModuleNames
{
    /// <summary>PyNaming.SnakeCase.</summary>
    const int SnakeCase = 1;

    static readonly ConditionalWeakTable<Compilation, ModuleNames> cache = new();

    readonly List<string> snakeCased = [];

    ModuleNames(Compilation compilation) => Search(compilation.Assembly.GlobalNamespace);

    public static ModuleNames Of(Compilation compilation) => cache.GetValue(compilation, made => new(made));

    /// <summary>Whether a module, or the one that a type belongs to, writes its methods in snake_case.</summary>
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
