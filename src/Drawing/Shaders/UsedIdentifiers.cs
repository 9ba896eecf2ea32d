using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// Finds all identifiers that the main function of a shader stage uses directly or through other functions and macros. Keywords
/// that are not among them do not affect the compiled program.
/// </summary>
sealed partial class UsedIdentifiers
{
    const string Main = "main";

    /// <summary>The preprocessor operator that joins tokens. A macro that contains it can produce any identifier.</summary>
    const string TokenPasting = "##";

    /// <summary>
    /// A function or macro with the IDs of all identifiers in its body and in the preprocessor conditions around it.
    /// </summary>
    sealed record Declaration(int Name, int[] Identifiers);

    static readonly Dictionary<string, int> identifierIds = [];

    // Most sources are files that many stages include, so cache their parts.
    static readonly ConditionalWeakTable<IEnumerable<SourceLine>, List<Declaration>> cachedDeclarations = [];

    readonly bool[] isUsed;

    public UsedIdentifiers(List<IEnumerable<SourceLine>> sources)
    {
        var declarations = new List<Declaration>();
        foreach (var source in sources)
            declarations.AddRange(cachedDeclarations.GetValue(source, DeclarationReader.Read));
        isUsed = new bool[identifierIds.Count + 1];
        isUsed[GetId(Main)] = true;
        while (declarations.RemoveAll(MarkUsed) > 0) { }
    }

    public bool Contains(string identifier) => IsUsed(identifier) || IsUsed(TokenPasting);

    bool IsUsed(string identifier) => identifierIds.TryGetValue(identifier, out int id) && id < isUsed.Length && isUsed[id];

    bool MarkUsed(Declaration declaration)
    {
        if (!isUsed[declaration.Name])
            return false;
        foreach (int identifier in declaration.Identifiers)
            isUsed[identifier] = true;
        return true;
    }

    static int GetId(ReadOnlySpan<char> identifier)
    {
        var lookup = identifierIds.GetAlternateLookup<ReadOnlySpan<char>>();
        return lookup.TryGetValue(identifier, out int id) ? id : lookup[identifier] = identifierIds.Count;
    }
}
