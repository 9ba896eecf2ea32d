using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>The members that a class with [PyModule] or [PyType] exports to scripts.</summary>
sealed class BoundType
{
    public BoundType(INamedTypeSymbol symbol) => Symbol = symbol;

    public INamedTypeSymbol Symbol { get; }

    public string FullName => Symbol.ToDisplayString(Conversions.FullName);

    /// <summary>
    /// Gets the functions in the order of their first declaration. All constructors form the function "__init__".
    /// </summary>
    public List<ScriptFunction> Functions { get; } = [];

    public List<ScriptProperty> Properties { get; } = [];

    /// <summary>Gets the special methods that are declared with the native signature of the interpreter.</summary>
    public List<(string Name, IMethodSymbol Method)> RawSlots { get; } = [];

    public List<Diagnostic> Diagnostics { get; } = [];

    public ScriptFunction GetOrAddFunction(string name, bool isStatic)
    {
        ScriptFunction? function = Functions.FirstOrDefault(existing => existing.Name == name && existing.IsStatic == isStatic);
        if (function is null)
            Functions.Add(function = new(name, isStatic));
        return function;
    }
}
