using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>All that a class marked with [PyModule] or [PyType] shows to scripts.</summary>
sealed class BoundType
{
    public BoundType(INamedTypeSymbol symbol) => Symbol = symbol;

    public INamedTypeSymbol Symbol { get; }

    public string FullName => Symbol.ToDisplayString(Conversions.FullName);

    /// <summary>In the order of their first declaration. Constructors are together the function "__init__".</summary>
    public List<Function> Functions { get; } = [];

    public List<Property> Properties { get; } = [];

    /// <summary>Special functions that are written in the interpreter's own shape.</summary>
    public List<(string Name, IMethodSymbol Method)> RawSlots { get; } = [];

    public List<Diagnostic> Problems { get; } = [];

    public Function Function(string name, bool isStatic)
    {
        Function? function = Functions.FirstOrDefault(known => known.Name == name && known.IsStatic == isStatic);
        if (function is null)
            Functions.Add(function = new(name, isStatic));
        return function;
    }
}
