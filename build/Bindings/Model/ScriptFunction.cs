using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>A function in scripts. It consists of all C# overloads with the same name.</summary>
sealed class ScriptFunction
{
    public ScriptFunction(string name, bool isStatic) => (Name, IsStatic) = (name, isStatic);

    public string Name { get; }

    public bool IsStatic { get; }

    public string? Doc { get; set; }

    public string? MismatchMessage { get; set; }

    public string? WrongObjectMessage { get; set; }

    public bool IsPositionalOnly { get; set; }

    public List<Overload> Overloads { get; } = [];

    /// <summary>Gets the prefix of the C# names that are generated for the function. It is unique within the type.</summary>
    public string Id => (IsStatic ? "static_" : "call_") + Name;
}

/// <summary>
/// A C# method, constructor or operator behind a script function, with the conversions of its parameters and its result.
/// </summary>
sealed class Overload
{
    public Overload(IMethodSymbol method, IReadOnlyList<Parameter> parameters, Conversion? result) =>
        (Method, Parameters, Result) = (method, parameters, result);

    public IMethodSymbol Method { get; }

    public IReadOnlyList<Parameter> Parameters { get; }

    /// <summary>Gets the conversion of the return value, or null if there is no return value.</summary>
    public Conversion? Result { get; }

    /// <summary>
    /// Gets or sets whether a static method has an additional first parameter for the object on which it is called.
    /// </summary>
    public bool HasReceiver { get; set; }

    /// <summary>Gets whether the method receives all arguments without conversion.</summary>
    public bool TakesRawArguments => Parameters.Count == 1 && Parameters[0].Conversion is null;
}

sealed class Parameter
{
    public Parameter(string name, Conversion? conversion, string? defaultValue, bool isByReference) =>
        (Name, Conversion, DefaultExpression, IsByReference) = (name, conversion, defaultValue, isByReference);

    public string Name { get; }

    /// <summary>Gets the conversion, or null for a parameter that receives all arguments.</summary>
    public Conversion? Conversion { get; }

    /// <summary>Gets the C# expression for an omitted argument, or null for a required parameter.</summary>
    public string? DefaultExpression { get; }

    /// <summary>Gets whether the method can change the value that the script passes.</summary>
    public bool IsByReference { get; }
}
