using Bindings.Model;

namespace Bindings.Emission;

/// <summary>
/// Collects the functions of a type or module and writes the expression that passes them to PyMembers. The generated code is
/// compiled and run for every type at startup, so it must be small.
/// </summary>
sealed class MemberTable
{
    const string Arguments = "nint, BorrowedRef*, nint, BorrowedRef, nint";
    const string Plain = "nint, nint, nint";

    readonly List<string> names = [];
    readonly List<string> functions = [];

    public void Add(Function function, bool inType)
    {
        bool plain = FunctionEmitter.HasNoArguments(function);
        string kind = plain ? "n" : "f";
        names.Add((inType && function.IsStatic ? kind.ToUpperInvariant() : kind) + function.Name + "\0" + Forms.Doc(function));
        Add(plain ? Plain : Arguments, function.Id);
    }

    /// <summary>Adds a function of an exported class.</summary>
    public void AddExported(string name, string function, bool isStatic, bool plain, string doc)
    {
        string kind = plain ? "n" : "a";
        names.Add((isStatic ? kind.ToUpperInvariant() : kind) + name + "\0" + doc);
        Add(plain ? Plain : "nint, BorrowedRef*, nint, nint", function);
    }

    /// <param name="canWrite">Whether the property has a setter.</param>
    public void AddProperty(string name, bool canWrite, string? doc = null)
    {
        names.Add((canWrite ? "p" : "r") + name + "\0" + doc);
        Add(Plain, "get_" + name);
        if (canWrite)
            Add("nint, nint, nint, int", "set_" + name);
    }

    /// <param name="slot">The number of the type slot, from SlotId.</param>
    /// <param name="types">The parameter types and the return type of the function.</param>
    public void AddSlot(int slot, string types, string function)
    {
        names.Add($"s{slot}\0");
        Add(types, function);
    }

    void Add(string types, string function) => functions.Add($"(nint)(delegate* unmanaged[Cdecl]<{types}>)&{function}");

    public override string ToString() => names.Count == 0 ? "new PyMembers()" : "PyMembers.Of" + List();

    /// <summary>Returns the expression that adds the functions to the variable "members".</summary>
    public string Addition() => names.Count == 0 ? "members" : "members.Add" + List();

    string List() =>
        $"({Text.Utf8(string.Concat(names.Select(name => name + "\0")))}, stackalloc nint[] {{ {string.Join(", ", functions)} }})";
}
