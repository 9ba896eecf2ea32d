/*
 * Reads one shader source into declarations, each a name with the identifiers that come into use
 * once that name is used. Read cuts the joined lines into tokens, and ReadToken tracks nesting to
 * see where a function or declaration ends, while ReadDirective handles macros and conditions.
 * Both store results through Add, which includes the conditions open at that point. The
 * UsedIdentifiers constructor caches the list per source and marks what main reaches. The reader
 * errs towards reporting too much, since a missed identifier would make a keyword look irrelevant.
 */
using System.Text.RegularExpressions;

namespace Engine.Rendering;

sealed partial class UsedIdentifiers
{
    /// <summary>Splits GLSL source into functions, macros and other declarations.</summary>
    sealed partial class DeclarationReader
    {
        readonly List<Declaration> declarations = [];
        readonly Stack<int[]> conditions = [];
        /// <summary>
        /// Identifiers outside parentheses and braces, in source order. EndDeclaration relies on
        /// that order to tell the type from the names.
        /// </summary>
        readonly List<int> declaredIds = [];
        HashSet<int> identifiers = [];
        int lastToken = GetId("");
        int calledFunction = GetId("");
        int depth;
        bool isFunction;

        public static List<Declaration> Read(IEnumerable<SourceLine> lines)
        {
            var reader = new DeclarationReader();
            // The line breaks must stay, because they end line comments and directives, while
            // block comments may span several lines.
            string text = string.Join('\n', lines.Select(line => line.Text));
            foreach (ValueMatch token in TokenPattern().EnumerateMatches(text))
            {
                var tokenText = text.AsSpan(token.Index, token.Length);
                if (tokenText[0] == '#')
                    reader.ReadDirective(tokenText);
                else if (tokenText[0] != '/')
                    reader.ReadToken(tokenText);
            }
            return reader.declarations;
        }

        void ReadToken(ReadOnlySpan<char> token)
        {
            int id = GetId(token);
            switch (token[0])
            {
                case '(':
                    // Only the outermost parenthesis counts. In "vec3 shade(vec3 n) {" it records
                    // shade, and calls in the body are nested too deeply to replace it.
                    if (depth++ == 0)
                        calledFunction = lastToken;
                    break;
                case '{':
                    if (depth++ == 0)
                        isFunction = lastToken == GetId(")");
                    break;
                case ')':
                    depth--;
                    break;
                case '}':
                    // The brace of a struct or block also returns to depth 0, but its declaration
                    // goes on to the semicolon.
                    if (--depth == 0 && isFunction)
                        EndFunction(calledFunction);
                    break;
                case ';' when depth == 0:
                    EndDeclaration();
                    break;
                case ';':
                    break;
                default:
                    identifiers.Add(id);
                    if (depth == 0)
                        declaredIds.Add(id);
                    break;
            }
            lastToken = id;
        }

        // A plain uniform only matters to functions that use its name. All other declarations count as parts of the main
        // function.
        void EndDeclaration()
        {
            // For "uniform vec4 color;" the IDs are [uniform, vec4, color], so slicing from 2
            // leaves color. The check for a brace sends blocks without an instance name to main.
            if (declaredIds.Count > 2 && declaredIds[0] == GetId("uniform") && lastToken != GetId("}"))
                foreach (int name in declaredIds[2..])
                    Add(name, [.. identifiers]);
            else
                Add(GetId(Main), identifiers);
            BeginDeclaration();
        }

        void EndFunction(int name)
        {
            Add(name, identifiers);
            BeginDeclaration();
        }

        void BeginDeclaration()
        {
            identifiers = [];
            declaredIds.Clear();
            isFunction = false;
        }

        void Add(int name, HashSet<int> ids)
        {
            // Code inside #if exists only under that condition, so whoever uses the declaration
            // also depends on the identifiers in the condition.
            foreach (int[] condition in conditions)
                ids.UnionWith(condition);
            declarations.Add(new(name, [.. ids]));
        }

        void ReadDirective(ReadOnlySpan<char> line)
        {
            var ids = ReadIdentifiers(line, out ReadOnlySpan<char> directive);
            switch (directive)
            {
                case "if" or "ifdef" or "ifndef":
                    conditions.Push(ids);
                    // Conditions inside a body are popped before the body ends, so they are
                    // recorded here as well.
                    identifiers.UnionWith(ids);
                    break;
                case "elif" when conditions.TryPop(out int[]? previousCondition):
                    // The new entry replaces the old one, so a single #endif still removes it.
                    // #else has no case, and its branch keeps the conditions collected so far.
                    conditions.Push([.. previousCondition, .. ids]);
                    identifiers.UnionWith(ids);
                    break;
                case "endif":
                    conditions.TryPop(out _);
                    break;
                case "define" or "undef" when ids.Length > 1:
                    // The first two IDs are the directive and the macro name. "#define LIT" has no
                    // others and gives a declaration with only the surrounding conditions.
                    Add(ids[1], [.. ids[2..]]);
                    break;
            }
        }

        static int[] ReadIdentifiers(ReadOnlySpan<char> line, out ReadOnlySpan<char> first)
        {
            first = default;
            var ids = new List<int>();
            foreach (ValueMatch match in IdentifierPattern().EnumerateMatches(line))
            {
                var identifier = line.Slice(match.Index, match.Length);
                if (ids.Count == 0)
                    first = identifier;
                ids.Add(GetId(identifier));
            }
            return [.. ids];
        }

        /// <summary>
        /// Comments come first so that words in them are not read as identifiers. A directive
        /// extends over following lines as long as each ends with a backslash.
        /// </summary>
        [GeneratedRegex(@"//.*|/\*[\s\S]*?\*/|#(.*\\\n)*.*|[A-Za-z_]\w*|[(){};]")]
        private static partial Regex TokenPattern();

        /// <summary>
        /// The joining operator is kept as an identifier because Contains treats its use as a use
        /// of any name.
        /// </summary>
        [GeneratedRegex(@"##|[A-Za-z_]\w*")]
        private static partial Regex IdentifierPattern();
    }
}
