/*
 * Sorts the lines of a shader file into settings and code. Parse walks through the lines once and
 * keeps two pieces of state: the current pass, and the list that receives plain code lines.
 * Directives either store a setting or, for a pass or stage, redirect the code that follows. The
 * first error aborts parsing with an exception, and CreateErrorShader builds a result without any
 * code for that case. ShaderPass later joins the collected lists into one source per stage.
 */
namespace Engine.Rendering;

/// <summary>A parsed shader file.</summary>
sealed class ShaderSource
{
    /// <summary>
    /// Receives the code before the first pass. The passes hold a reference to this one list, not
    /// copies.
    /// </summary>
    readonly List<SourceLine> sharedLines = [];

    public List<ShaderProperty> Properties { get; } = [];
    public KeywordList Keywords { get; } = new();
    public Dictionary<int, int> Tags { get; } = [];
    /// <summary>
    /// Applies when the file has no queue directive, and equals "Geometry" in ParseQueue.
    /// </summary>
    public int Queue { get; private set; } = 2000;
    public List<PassSource> Passes { get; } = [];

    public static ShaderSource Parse(string file, IEnumerable<SourceLine> lines)
    {
        var shader = new ShaderSource();
        PassSource? pass = null;
        List<SourceLine> target = shader.sharedLines;
        foreach (Directives.Item item in Directives.Read(lines))
        {
            if (item.Directive is null)
            {
                target.Add(item.Line);
                continue;
            }
            string[] words = item.GetArgumentWords;
            switch (item.Directive)
            {
                case "property":
                    shader.Properties.Add(ShaderProperty.Parse(item.Line, item.Arguments));
                    break;
                case "keywords":
                    shader.Keywords.AddKeywords(item.Line, words);
                    break;
                case "switches":
                    shader.Keywords.AddSwitches(item.Line, words);
                    break;
                case "queue":
                    shader.Queue = ParseQueue(item.Line, item.Arguments);
                    break;
                case "tag":
                    // Before the first pass a tag belongs to the shader, afterwards to the latest
                    // pass. Repeating a name overwrites its value.
                    if (words.Length != 2)
                        throw item.Line.Error("A tag needs a name and a value.");
                    (pass?.Tags ?? shader.Tags)[Shader.TagToID(words[0])] = Shader.TagToID(words[1]);
                    break;
                case "pass":
                    pass = new(item.Arguments, shader.sharedLines);
                    shader.Passes.Add(pass);
                    // Code between the pass directive and its first stage directive goes to both
                    // stages.
                    target = pass.PassLines;
                    break;
                // Before the first pass the guard fails, so a stage directive falls through to the
                // default case and is reported there.
                case "vertex" when pass is not null:
                    target = pass.VertexLines;
                    break;
                case "fragment" when pass is not null:
                    target = pass.FragmentLines;
                    break;
                default:
                    if (pass is null || !StateParser.Parse(item.Line, item.Directive, words, pass.State))
                        throw item.Line.Error(
                            $"Unknown directive \"@{item.Directive}\"{(pass is null ? " before the first pass" : "")}."
                        );
                    break;
            }
        }
        if (shader.Passes.Count == 0)
            throw new ShaderException(file, 1, "The shader has no pass.");
        // Must wait until the last line is read, because property directives are also accepted
        // after a pass.
        foreach (PassSource passSource in shader.Passes)
            passSource.State.SetDefaults(shader.Properties);
        return shader;
    }

    /// <summary>Returns the replacement for a file with errors. It has the pass that pipelines use for lit objects.</summary>
    public static ShaderSource CreateErrorShader()
    {
        var shader = new ShaderSource();
        // The flag makes ShaderPass use the error program without compiling, so the empty line
        // lists do no harm.
        var pass = new PassSource("Faulty", shader.sharedLines) { IsFaulty = true };
        pass.Tags[Shader.TagToID("LightMode")] = Shader.TagToID("UniversalForward");
        shader.Passes.Add(pass);
        return shader;
    }

    /// <summary>
    /// Names are case-sensitive. Other text must be a whole number: "2100" gives 2100, but
    /// "Geometry+1" throws.
    /// </summary>
    static int ParseQueue(SourceLine line, string text) =>
        text switch
        {
            "Background" => 1000,
            "Geometry" => 2000,
            "AlphaTest" => 2450,
            "Transparent" => 3000,
            "Overlay" => 4000,
            _ => int.TryParse(text, out int queue) ? queue : throw line.Error($"The queue \"{text}\" does not exist."),
        };
}

/// <summary>A parsed pass of a shader file.</summary>
sealed class PassSource(string name, List<SourceLine> shaderLines)
{
    public string Name => name;
    public Dictionary<int, int> Tags { get; } = [];
    public PassState State { get; } = new();

    /// <summary>Gets whether the pass has no source because its file contains errors.</summary>
    public bool IsFaulty { get; init; }

    /// <summary>Gets the lines that all passes share.</summary>
    public List<SourceLine> ShaderLines => shaderLines;

    /// <summary>Gets the lines that both stages of the pass share.</summary>
    public List<SourceLine> PassLines { get; } = [];
    /// <summary>
    /// ShaderPass adds these after the shader and pass lines, so stage code can use what those
    /// declare.
    /// </summary>
    public List<SourceLine> VertexLines { get; } = [];
    public List<SourceLine> FragmentLines { get; } = [];
}
