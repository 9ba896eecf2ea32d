using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// The words that a stage's main function comes upon, by way of whatever it calls. A program for a keyword that is not among them would
/// be the same one again.
/// </summary>
sealed partial class StageWords
{
    const string Main = "main";

    /// <summary>What a macro puts together by this can be any word.</summary>
    const string Joined = "##";

    /// <summary>A function or macro with all words in it and in the conditions that it stands under, each by its number.</summary>
    sealed record Part(int Name, int[] Words);

    static readonly Dictionary<string, int> numbers = [];

    // Most texts are files that many stages include.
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
