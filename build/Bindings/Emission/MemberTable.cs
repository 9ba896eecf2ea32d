using Bindings.Model;

namespace Bindings.Emission;

/// <summary>
/// Collects the functions of a type or module and writes the one expression that lists them, in the form that PyMembers
/// reads. It runs once for each type at the start and has to be compiled before, so it is kept as small as it can be.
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

    /// <summary>A function of an exported class: with its arguments side by side, or without any.</summary>
    public void AddExported(string name, string function, bool isStatic, bool plain, string doc)
    {
        string kind = plain ? "n" : "a";
        names.Add((isStatic ? kind.ToUpperInvariant() : kind) + name + "\0" + doc);
        Add(plain ? Plain : "nint, BorrowedRef*, nint, nint", function);
    }

    /// <param name="canWrite">Whether there is a setter beside the getter.</param>
    public void AddProperty(string name, bool canWrite, string? doc = null)
    {
        names.Add((canWrite ? "p" : "r") + name + "\0" + doc);
        Add(Plain, "get_" + name);
        if (canWrite)
            Add("nint, nint, nint, int", "set_" + name);
    }

    /// <param name="slot">A number of SlotId.</param>
    /// <param name="types">The types of the function's parameters and result.</param>
    public void AddSlot(int slot, string types, string function)
    {
        names.Add($"s{slot}\0");
        Add(types, function);
    }

    void Add(string types, string function) => functions.Add($"(nint)(delegate* unmanaged[Cdecl]<{types}>)&{function}");

    public override string ToString() => names.Count == 0 ? "new PyMembers()" : "PyMembers.Of" + List();

    /// <summary>The expression that adds the list to the one in "members".</summary>
    public string Addition() => names.Count == 0 ? "members" : "members.Add" + List();

    string List() =>
        $"({Text.Utf8(string.Concat(names.Select(name => name + "\0")))}, stackalloc nint[] {{ {string.Join(", ", functions)} }})";
}
