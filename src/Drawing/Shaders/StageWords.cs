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

    static int Number(string word) => numbers.TryGetValue(word, out int number) ? number : numbers[word] = numbers.Count;

    static List<Part> Read(IEnumerable<SourceLine> lines)
    {
        var parts = new List<Part>();
        var conditions = new Stack<string>();
        var words = new HashSet<string>();
        string last = "",
            called = "";
        int depth = 0;
        bool isFunction = false;
        foreach (Match token in Token().Matches(string.Join('\n', lines.Select(line => line.Text))))
        {
            string word = token.Value;
            switch (word[0])
            {
                case '/':
                    continue;
                case '#':
                    ReadDirective(word);
                    continue;
                case '(':
                    if (depth++ == 0)
                        called = last;
                    break;
                case '{':
                    if (depth++ == 0)
                        isFunction = last == ")";
                    break;
                case ')':
                    depth--;
                    break;
                case '}':
                    if (--depth == 0 && isFunction)
                        End(called);
                    break;
                case ';':
                    // Declarations are there whatever main does.
                    if (depth == 0)
                        End(Main);
                    break;
                default:
                    words.Add(word);
                    break;
            }
            last = word;
        }
        return parts;

        void End(string name)
        {
            Add(name, words);
            words = [];
            isFunction = false;
        }

        void Add(string name, HashSet<string> said)
        {
            foreach (string condition in conditions)
                said.UnionWith(Words(condition));
            parts.Add(new(Number(name), [.. said.Select(Number)]));
        }

        void ReadDirective(string line)
        {
            string[] said = Words(line);
            switch (said)
            {
                case ["if" or "ifdef" or "ifndef", ..]:
                    conditions.Push(line);
                    words.UnionWith(said);
                    break;
                case ["elif", ..] when conditions.TryPop(out string? before):
                    conditions.Push(before + line);
                    words.UnionWith(said);
                    break;
                case ["endif", ..]:
                    conditions.TryPop(out _);
                    break;
                case ["define" or "undef", var macro, .. var body]:
                    Add(macro, [.. body]);
                    break;
            }
        }
    }

    static string[] Words(string line) => [.. Word().Matches(line).Select(word => word.Value)];

    [GeneratedRegex(@"//.*|/\*[\s\S]*?\*/|#(.*\\\n)*.*|[A-Za-z_]\w*|[(){};]")]
    private static partial Regex Token();

    [GeneratedRegex(@"##|[A-Za-z_]\w*")]
    private static partial Regex Word();
}
