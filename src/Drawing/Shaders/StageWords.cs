using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;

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
            parts.AddRange(known.GetValue(text, Read));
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

    static List<Part> Read(IEnumerable<SourceLine> lines)
    {
        var parts = new List<Part>();
        var conditions = new Stack<int[]>();
        var words = new HashSet<int>();
        var declared = new List<int>();
        int last = Number(""),
            called = last;
        int depth = 0;
        bool isFunction = false;
        string text = string.Join('\n', lines.Select(line => line.Text));
        foreach (var token in Token().EnumerateMatches(text))
        {
            var word = text.AsSpan(token.Index, token.Length);
            if (word[0] == '#')
                ReadDirective(word);
            if (word[0] is '#' or '/')
                continue;
            int number = Number(word);
            switch (word[0])
            {
                case '(':
                    if (depth++ == 0)
                        called = last;
                    break;
                case '{':
                    if (depth++ == 0)
                        isFunction = last == Number(")");
                    break;
                case ')':
                    depth--;
                    break;
                case '}':
                    if (--depth == 0 && isFunction)
                        End(called);
                    break;
                case ';' when depth == 0:
                    EndDeclaration();
                    break;
                case ';':
                    break;
                default:
                    words.Add(number);
                    if (depth == 0)
                        declared.Add(number);
                    break;
            }
            last = number;
        }
        return parts;

        // A plain uniform makes a difference to those who name it; other declarations are there whatever main does.
        void EndDeclaration()
        {
            if (declared.Count > 2 && declared[0] == Number("uniform") && last != Number("}"))
                foreach (int name in declared[2..])
                    Add(name, [.. words]);
            else
                Add(Number(Main), words);
            Begin();
        }

        void End(int name)
        {
            Add(name, words);
            Begin();
        }

        void Begin()
        {
            words = [];
            declared.Clear();
            isFunction = false;
        }

        void Add(int name, HashSet<int> said)
        {
            foreach (int[] condition in conditions)
                said.UnionWith(condition);
            parts.Add(new(name, [.. said]));
        }

        void ReadDirective(ReadOnlySpan<char> line)
        {
            var said = Words(line, out var directive);
            switch (directive)
            {
                case "if" or "ifdef" or "ifndef":
                    conditions.Push(said);
                    words.UnionWith(said);
                    break;
                case "elif" when conditions.TryPop(out int[]? before):
                    conditions.Push([.. before, .. said]);
                    words.UnionWith(said);
                    break;
                case "endif":
                    conditions.TryPop(out _);
                    break;
                case "define" or "undef" when said.Length > 1:
                    Add(said[1], [.. said[2..]]);
                    break;
            }
        }
    }

    static int[] Words(ReadOnlySpan<char> line, out ReadOnlySpan<char> first)
    {
        first = default;
        var words = new List<int>();
        foreach (var word in Word().EnumerateMatches(line))
        {
            var text = line.Slice(word.Index, word.Length);
            if (words.Count == 0)
                first = text;
            words.Add(Number(text));
        }
        return [.. words];
    }

    [GeneratedRegex(@"//.*|/\*[\s\S]*?\*/|#(.*\\\n)*.*|[A-Za-z_]\w*|[(){};]")]
    private static partial Regex Token();

    [GeneratedRegex(@"##|[A-Za-z_]\w*")]
    private static partial Regex Word();
}
