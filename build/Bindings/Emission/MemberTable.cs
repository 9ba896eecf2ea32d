using Bindings.Model;

namespace Bindings.Emission;

/// <summary>
/// Collects the functions of a type or module and writes the expression that passes them to PyMembers. The generated code is
/// compiled and run for every type at startup, so it must be small.
/// </summary>
sealed class MemberTable
{
    const string ArgumentsSignature = "nint, BorrowedRef*, nint, BorrowedRef, nint";
    const string SimpleSignature = "nint, nint, nint";

    readonly List<string> entries = [];
    readonly List<string> functions = [];

    public void Add(ScriptFunction function, bool inType)
    {
        bool hasNoArguments = FunctionEmitter.HasNoParameters(function);
        string typeCode = hasNoArguments ? "n" : "f";
        entries.Add(
            (inType && function.IsStatic ? typeCode.ToUpperInvariant() : typeCode)
                + function.Name
                + "\0"
                + SignatureText.GetDocumentation(function)
        );
        Add(hasNoArguments ? SimpleSignature : ArgumentsSignature, function.Id);
    }

    /// <summary>Adds a function of an exported class.</summary>
    public void AddExported(string name, string function, bool isStatic, bool hasNoArguments, string doc)
    {
        string typeCode = hasNoArguments ? "n" : "a";
        entries.Add((isStatic ? typeCode.ToUpperInvariant() : typeCode) + name + "\0" + doc);
        Add(hasNoArguments ? SimpleSignature : "nint, BorrowedRef*, nint, nint", function);
    }

    /// <param name="canWrite">Whether the property has a setter.</param>
    public void AddProperty(string name, bool canWrite, string? doc = null)
    {
        entries.Add((canWrite ? "p" : "r") + name + "\0" + doc);
        Add(SimpleSignature, "get_" + name);
        if (canWrite)
            Add("nint, nint, nint, int", "set_" + name);
    }

    /// <param name="slot">The number of the type slot, from SlotId.</param>
    /// <param name="types">The parameter types and the return type of the function.</param>
    public void AddSlot(int slot, string types, string function)
    {
        entries.Add($"s{slot}\0");
        Add(types, function);
    }

    void Add(string types, string function) => functions.Add($"(nint)(delegate* unmanaged[Cdecl]<{types}>)&{function}");

    public override string ToString() => entries.Count == 0 ? "new PyMembers()" : "PyMembers.Of" + FormatLists();

    /// <summary>Returns the expression that adds the functions to the variable "members".</summary>
    public string GetAddExpression() => entries.Count == 0 ? "members" : "members.Add" + FormatLists();

    string FormatLists() =>
        $"({Literals.QuoteUtf8(string.Concat(entries.Select(name => name + "\0")))}, stackalloc nint[] {{ {string.Join(", ", functions)} }})";
}
