/*
 * Turns the text of one shader source into the parts that the StageWords constructor follows from
 * main. Read matches tokens in the joined lines, passes directives to ReadDirective, skips
 * comments and hands the rest to ReadWord, which gathers IDs until a declaration or function body
 * ends. Add then stores them with the IDs of the preprocessor conditions still open. The IDs come
 * from the table behind Number, which is shared by all sources, so a cached list stays usable for
 * other stages.
 */
using System.Text.RegularExpressions;

namespace Engine.Rendering;

sealed partial class StageWords
{
    /// <summary>Splits GLSL source into functions, macros and other declarations.</summary>
    sealed partial class PartReader
    {
        readonly List<Part> parts = [];
        readonly Stack<int[]> conditions = [];
        readonly List<int> declared = [];
        HashSet<int> words = [];
        int last = Number("");
        int called = Number("");
        /// <summary>
        /// Counts parentheses and braces together, so 0 means outside parameter lists and bodies.
        /// </summary>
        int depth;
        bool isFunction;

        public static List<Part> Read(IEnumerable<SourceLine> lines)
        {
            var reader = new PartReader();
            string text = string.Join('\n', lines.Select(line => line.Text));
            foreach (ValueMatch token in Token().EnumerateMatches(text))
            {
                var word = text.AsSpan(token.Index, token.Length);
                if (word[0] == '#')
                    reader.ReadDirective(word);
                else if (word[0] != '/')
                    reader.ReadWord(word);
            }
            return reader.parts;
        }

        void ReadWord(ReadOnlySpan<char> word)
        {
            int number = Number(word);
            switch (word[0])
            {
                case '(':
                    // In "float f(vec2 p) { g(p); }" the first parenthesis stores f. The call of g
                    // happens at depth 1 and leaves it alone, so the last brace ends f.
                    if (depth++ == 0)
                        called = last;
                    break;
                case '{':
                    // A function body follows a closing parenthesis, while the brace of a struct
                    // follows its name.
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
                // Without this case, semicolons inside bodies would reach the default case and
                // count as identifiers.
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

        // A plain uniform only matters to functions that use its name. Other declarations always count.
        void EndDeclaration()
        {
            // "uniform vec4 a, b;" declares [uniform, vec4, a, b] and so yields one part for a and
            // one for b. A block that ends in "};" goes to main.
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
            var said = Words(line, out ReadOnlySpan<char> directive);
            switch (directive)
            {
                case "if" or "ifdef" or "ifndef":
                    conditions.Push(said);
                    // A condition that closes inside a function body has left the stack when Add
                    // runs, so the function must collect it here.
                    words.UnionWith(said);
                    break;
                case "elif" when conditions.TryPop(out int[]? before):
                    // A later branch also depends on the conditions before it. Merging them keeps
                    // one entry per #if, which #endif removes.
                    conditions.Push([.. before, .. said]);
                    words.UnionWith(said);
                    break;
                case "endif":
                    conditions.TryPop(out _);
                    break;
                case "define" or "undef" when said.Length > 1:
                    // "#define A B C" gives [define, A, B, C], so part A contains B and C.
                    Add(said[1], [.. said[2..]]);
                    break;
            }
        }

        static int[] Words(ReadOnlySpan<char> line, out ReadOnlySpan<char> first)
        {
            first = default;
            var words = new List<int>();
            foreach (ValueMatch word in Word().EnumerateMatches(line))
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
}
