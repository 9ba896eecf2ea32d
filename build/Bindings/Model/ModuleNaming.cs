using System.Runtime.CompilerServices;
using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>Stores which modules of an assembly use snake_case names. Types follow the naming of their module.</summary>
sealed class ModuleNaming
{
    /// <summary>The value of PyNaming.SnakeCase.</summary>
    const int SnakeCase = 1;

    static readonly ConditionalWeakTable<Compilation, ModuleNaming> cache = new();

    readonly List<string> snakeCaseModules = [];

    ModuleNaming(Compilation compilation) => Search(compilation.Assembly.GlobalNamespace);

    public static ModuleNaming Of(Compilation compilation) => cache.GetValue(compilation, key => new(key));

    /// <summary>Determines whether a module, or the module of a type, uses snake_case names for methods.</summary>
    public bool UsesSnakeCase(string name) => snakeCaseModules.Any(module => name == module || name.StartsWith(module + "."));

    void Search(INamespaceSymbol namespaceSymbol)
    {
        foreach (INamespaceSymbol child in namespaceSymbol.GetNamespaceMembers())
            Search(child);
        foreach (INamedTypeSymbol type in namespaceSymbol.GetTypeMembers())
            if (
                type.IsStatic
                && Attributes.Find(type, Attributes.Module) is { } module
                && module.GetNamedArgument<int>("Naming") == SnakeCase
            )
                snakeCaseModules.Add(module.GetScriptName());
    }
}
