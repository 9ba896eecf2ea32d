using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>What scripts see as one function: all C# overloads of that name.</summary>
sealed class Function
{
    public Function(string name, bool isStatic) => (Name, IsStatic) = (name, isStatic);

    public string Name { get; }

    public bool IsStatic { get; }

    public string? Doc { get; set; }

    public string? Misfit { get; set; }

    public string? WrongObject { get; set; }

    public bool Positional { get; set; }

    public List<Overload> Overloads { get; } = [];

    /// <summary>The base of the C# names that are generated for it, which no other function has.</summary>
    public string Id => (IsStatic ? "static_" : "call_") + Name;
}

/// <summary>One C# method, constructor or operator behind a script function, with a way for every value that crosses.</summary>
sealed class Overload
{
    public Overload(IMethodSymbol method, IReadOnlyList<Parameter> parameters, Conversion? result) =>
        (Method, Parameters, Result) = (method, parameters, result);

    public IMethodSymbol Method { get; }

    public IReadOnlyList<Parameter> Parameters { get; }

    /// <summary>Null for a method without result.</summary>
    public Conversion? Result { get; }

    /// <summary>Whether a static method gets the object that it is called on as its first C# parameter, ahead of these.</summary>
    public bool TakesReceiver { get; set; }

    /// <summary>Whether the method takes the arguments as they come.</summary>
    public bool TakesAll => Parameters.Count == 1 && Parameters[0].Conversion is null;
}

sealed class Parameter
{
    public Parameter(string name, Conversion? conversion, string? defaultValue, bool byReference) =>
        (Name, Conversion, Default, ByReference) = (name, conversion, defaultValue, byReference);

    public string Name { get; }

    /// <summary>Null for the parameter that takes all arguments.</summary>
    public Conversion? Conversion { get; }

    /// <summary>The C# expression for an argument that was left out; null when it is required.</summary>
    public string? Default { get; }

    /// <summary>Whether the method writes into the script's own value.</summary>
    public bool ByReference { get; }
}
