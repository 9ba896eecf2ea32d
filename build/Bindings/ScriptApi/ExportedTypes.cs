using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.ScriptApi;

/// <summary>Finds the types that are marked for the script API, and their extension methods.</summary>
sealed class ExportedTypes
{
    public const string Marker = "Engine.ScriptApiAttribute";
    const string ExternalTypeMarker = "ScriptHost.ScriptApiOfAttribute";
    const string ExclusionMarker = "Engine.NoVAzaviz";
    const string BindingsMarker = "ScriptHost.ScriptBindingsAttribute";

    readonly Dictionary<ISymbol, ExportedClass> classesBySymbol = new(SymbolEqualityComparer.Default);
    readonly HashSet<string> existingBindings = [];
    readonly List<IMethodSymbol> extensions = [];

    public ExportedTypes(Compilation compilation)
    {
        IAssemblySymbol? engine = compilation.GetTypeByMetadataName(Marker)?.ContainingAssembly;
        IAssemblySymbol[] assemblies =
        [
            .. compilation
                .SourceModule.ReferencedAssemblySymbols.Append(compilation.Assembly)
                .Where(assembly =>
                    SymbolEqualityComparer.Default.Equals(assembly, engine)
                    || assembly.Modules.Any(module => module.ReferencedAssemblies.Any(used => used.Name == engine?.Name))
                ),
        ];
        foreach (IAssemblySymbol assembly in assemblies)
            if (Attributes.Find(assembly, BindingsMarker) is { } attribute)
                existingBindings.UnionWith(((string)attribute.ConstructorArguments[0].Value!).Split('\n'));
        foreach (IAssemblySymbol assembly in assemblies)
        {
            foreach (AttributeData attribute in assembly.GetAttributes())
                if (attribute.AttributeClass?.ToDisplayString() == ExternalTypeMarker)
                    Add((INamedTypeSymbol)attribute.ConstructorArguments[0].Value!, attribute);
            Search(assembly.GlobalNamespace);
        }
        var groups = classesBySymbol
            .Values.Where(exported => !existingBindings.Contains(exported.ScriptName))
            .GroupBy(exported => exported.ScriptName)
            .OrderBy(group => group.Key, StringComparer.Ordinal)
            .ToList();
        Classes = [.. groups.Select(group => group.First())];
        NameConflicts = [.. groups.SelectMany(group => group.Skip(1)).Select(exported => exported.Symbol.ToDisplayString())];
        Conversions = new(this);
    }

    /// <summary>Gets the exported types that need bindings in this assembly, sorted by name.</summary>
    public IReadOnlyList<ExportedClass> Classes { get; }

    /// <summary>
    /// Gets the names of the types that cannot be exported because another type has the same name in scripts. This can happen
    /// because scripts see nested types without their outer type.
    /// </summary>
    public IReadOnlyList<string> NameConflicts { get; }

    public ExportConversions Conversions { get; }

    public ExportedClass? Find(ITypeSymbol type) =>
        classesBySymbol.TryGetValue(type.OriginalDefinition, out var exported) ? exported : null;

    /// <summary>
    /// Determines whether a method itself has the marker. It is then exported even if the overridden method is not.
    /// </summary>
    public static bool IsMarked(ISymbol member) => member is IMethodSymbol && Attributes.Find(member, Marker) is not null;

    public static bool HasExclusionMarker(ISymbol member) => Attributes.Find(member, ExclusionMarker) is not null;

    /// <summary>
    /// Determines whether a member is excluded from the script API, directly or through the member that it overrides.
    /// </summary>
    public static bool IsExcluded(ISymbol? member) =>
        member is not null
        && !IsMarked(member)
        && (
            HasExclusionMarker(member)
            || IsExcluded((member as IMethodSymbol)?.OverriddenMethod)
            || IsExcluded((member as IPropertySymbol)?.OverriddenProperty)
        );

    /// <summary>Returns the extension methods whose first parameter has exactly this type.</summary>
    public IEnumerable<IMethodSymbol> GetExtensionMethods(INamedTypeSymbol type) =>
        extensions.Where(method => SymbolEqualityComparer.Default.Equals(method.Parameters[0].Type, type));

    void Search(INamespaceOrTypeSymbol container)
    {
        foreach (ISymbol member in container.GetMembers())
        {
            if (member is INamespaceSymbol namespaceSymbol)
                Search(namespaceSymbol);
            if (member is not INamedTypeSymbol { DeclaredAccessibility: Accessibility.Public } type)
                continue;
            if (Attributes.Find(type, Marker) is { } marker)
                Add(type, marker);
            if (type.MightContainExtensionMethods && !IsExcluded(type))
                extensions.AddRange(type.GetMembers().OfType<IMethodSymbol>().Where(IsExtension));
            Search(type);
        }
    }

    static bool IsExtension(IMethodSymbol method) =>
        method is { IsExtensionMethod: true, IsGenericMethod: false, DeclaredAccessibility: Accessibility.Public };

    void Add(INamedTypeSymbol type, AttributeData marker)
    {
        if (!type.IsGenericType)
            classesBySymbol[type] = new(type, marker.GetNamedArgument<bool>("WithoutMembers"));
    }
}

/// <summary>A class, struct, enum or interface that is marked for the script API.</summary>
sealed class ExportedClass
{
    public ExportedClass(INamedTypeSymbol symbol, bool withoutMembers) => (Symbol, WithoutMembers) = (symbol, withoutMembers);

    public INamedTypeSymbol Symbol { get; }

    public bool WithoutMembers { get; }

    /// <summary>Gets the module and the name in scripts. A nested type is in the same module as its outer type.</summary>
    public string ScriptName =>
        Symbol.ContainingNamespace.IsGlobalNamespace
            ? Symbol.Name
            : $"{Symbol.ContainingNamespace.ToDisplayString()}.{Symbol.Name}";

    public string BindingName => "Py_" + ScriptName.Replace('.', '_');

    public string FullName => Symbol.ToDisplayString(Model.Conversions.FullName);
}
