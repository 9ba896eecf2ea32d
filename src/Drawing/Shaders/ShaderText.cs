/*
 * Builds a shader description from its source lines in a single pass over them. Parse lets each
 * directive change the shader or the pass opened last, while lines without a directive are
 * appended to whichever list the variable code refers to at that moment. Defaults for the render
 * states are filled in once the whole file is known. A malformed directive or a file without
 * passes raises an exception, so callers never get a half-parsed result; Faulty supplies a
 * replacement with a single marked pass.
 */
namespace Engine.Rendering;

/// <summary>A parsed shader file.</summary>
sealed class ShaderText
{
    /// <summary>
    /// Shared by reference with each PassText. It stops growing at the first pass directive, since
    /// code never points back to it.
    /// </summary>
    readonly List<SourceLine> common = [];

    public List<ShaderProperty> Properties { get; } = [];
    public KeywordList Keywords { get; } = new();
    public Dictionary<int, int> Tags { get; } = [];
    public int Queue { get; private set; } = 2000;
    public List<PassText> Passes { get; } = [];

    public static ShaderText Parse(string file, IEnumerable<SourceLine> lines)
    {
        var shader = new ShaderText();
        PassText? pass = null;
        // Moves from here to a pass's Common list, then to Vertex or Fragment. Returning to a
        // stage appends to its existing lines.
        List<SourceLine> code = shader.common;
        foreach (Directives.Item item in Directives.Read(lines))
        {
            if (item.Directive is null)
            {
                code.Add(item.Line);
                continue;
            }
            string[] words = item.Words;
            switch (item.Directive)
            {
                case "property":
                    shader.Properties.Add(ShaderProperty.Parse(item.Line, item.Rest));
                    break;
                case "keywords":
                    shader.Keywords.AddKeywords(item.Line, words);
                    break;
                case "switches":
                    shader.Keywords.AddSwitches(item.Line, words);
                    break;
                case "queue":
                    shader.Queue = ParseQueue(item.Line, item.Rest);
                    break;
                case "tag":
                    // The target depends on position: the shader's tags until a pass is opened,
                    // then that pass's tags. Both name and value are stored as IDs.
                    if (words.Length != 2)
                        throw item.Line.Fault("A tag needs a name and a value.");
                    (pass?.Tags ?? shader.Tags)[Shader.TagToID(words[0])] = Shader.TagToID(words[1]);
                    break;
                case "pass":
                    pass = new(item.Rest, shader.common);
                    shader.Passes.Add(pass);
                    code = pass.Common;
                    break;
                // The guard protects against a null pass; without one, the directive reaches the
                // default case and its error message.
                case "vertex" when pass is not null:
                    code = pass.Vertex;
                    break;
                case "fragment" when pass is not null:
                    code = pass.Fragment;
                    break;
                default:
                    // Remaining directives are tried as render state of the current pass. The null
                    // check comes first because there is no state to fill before a pass exists.
                    if (pass is null || !StateParser.Parse(item.Line, item.Directive, words, pass.State))
                        throw item.Line.Fault(
                            $"Unknown directive \"@{item.Directive}\"{(pass is null ? " before the first pass" : "")}."
                        );
                    break;
            }
        }
        if (shader.Passes.Count == 0)
            throw new ShaderException(file, 1, "The shader has no pass.");
        // Runs after the loop so that properties declared below a pass are included too.
        foreach (PassText each in shader.Passes)
            each.State.SetDefaults(shader.Properties);
        return shader;
    }

    /// <summary>Returns the replacement for a file with errors. It has the pass that pipelines use for lit objects.</summary>
    public static ShaderText Faulty()
    {
        var shader = new ShaderText();
        // The line lists stay empty; IsFaulty tells this pass apart from one that merely has no
        // code.
        var pass = new PassText("Faulty", shader.common) { IsFaulty = true };
        pass.Tags[Shader.TagToID("LightMode")] = Shader.TagToID("UniversalForward");
        shader.Passes.Add(pass);
        return shader;
    }

    /// <summary>
    /// Matches the exact names first, then accepts any integer, so "2450" and "AlphaTest" give the
    /// same queue.
    /// </summary>
    static int ParseQueue(SourceLine line, string text) =>
        text switch
        {
            "Background" => 1000,
            "Geometry" => 2000,
            "AlphaTest" => 2450,
            "Transparent" => 3000,
            "Overlay" => 4000,
            _ => int.TryParse(text, out int queue) ? queue : throw line.Fault($"The queue \"{text}\" does not exist."),
        };
}

/// <summary>A parsed pass of a shader file.</summary>
sealed class PassText(string name, List<SourceLine> shared)
{
    public string Name => name;
    public Dictionary<int, int> Tags { get; } = [];
    public PassState State { get; } = new();

    /// <summary>Gets whether the pass has no source because its file contains errors.</summary>
    public bool IsFaulty { get; init; }

    /// <summary>Gets the lines that all passes share.</summary>
    public List<SourceLine> Shared => shared;

    /// <summary>Gets the lines that both stages of the pass share.</summary>
    public List<SourceLine> Common { get; } = [];
    public List<SourceLine> Vertex { get; } = [];
    public List<SourceLine> Fragment { get; } = [];
}
