using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// Finds all identifiers that the main function of a shader stage uses directly or through other functions and macros. Keywords
/// that are not among them do not affect the compiled program.
/// </summary>
sealed partial class StageWords
{
    const string Main = "main";

    /// <summary>The preprocessor operator that joins tokens. A macro that contains it can produce any identifier.</summary>
    const string Joined = "##";

    /// <summary>
    /// A function or macro with the IDs of all identifiers in its body and in the preprocessor conditions around it.
    /// </summary>
    sealed record Part(int Name, int[] Words);

    static readonly Dictionary<string, int> numbers = [];

    // Most sources are files that many stages include, so cache their parts.
    static readonly ConditionalWeakTable<IEnumerable<SourceLine>, List<Part>> known = [];

    readonly bool[] reached;

    public StageWords(List<IEnumerable<SourceLine>> texts)
    {
        var parts = new List<Part>();
        foreach (var text in texts)
            parts.AddRange(known.GetValue(text, PartReader.Read));
        reached = new bool[numbers.Count + 1];
        reached[Number(Main)] = true;
        while (parts.RemoveAll(Reach) > 0) { }
    }

    public bool Contains(string word) => IsReached(word) || IsReached(Joined);

    bool IsReached(string word) => numbers.TryGetValue(word, out int number) && number < reached.Length && reached[number];

    bool Reach(Part part)
    {
        if (!reached[part.Name])
            return false;
        foreach (int word in part.Words)
            reached[word] = true;
        return true;
    }

    static int Number(ReadOnlySpan<char> word)
    {
        var known = numbers.GetAlternateLookup<ReadOnlySpan<char>>();
        return known.TryGetValue(word, out int number) ? number : known[word] = numbers.Count;
    }
}
