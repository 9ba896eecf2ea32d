using System.Numerics;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// A pass of a shader, with its tags, its render state and a program for each keyword combination in use. Programs that do not
/// compile are replaced with one that draws in magenta.
/// </summary>
sealed class ShaderPass(Shader shader, PassSource source)
{
    static readonly int lightMode = Shader.TagToID("LightMode");

    readonly Dictionary<ulong, GpuProgram> programs = [];
    readonly Dictionary<ulong, ProgramCompiler> compilers = [];
    readonly HashSet<ulong> recordedVariants = [];
    (StageSource Vertex, StageSource Fragment)? stages;
    bool isFaulty = source.IsFaulty;
    ulong relevantKeywords;
    ulong lastVariant;
    GpuProgram? lastProgram;

    public string Name => source.Name;
    public PassState State => source.State;

    /// <summary>Gets the value of the "LightMode" tag, by which pipelines select passes.</summary>
    public int LightMode { get; } = source.Tags.GetValueOrDefault(lightMode);

    public int GetTagValue(int tag) => source.Tags.GetValueOrDefault(tag);

    public GpuProgram GetProgram(ulong variant)
    {
        if (lastProgram is not null && variant == lastVariant)
            return lastProgram;
        lastVariant = variant;
        lastProgram = Prepare(variant);
        if (recordedVariants.Add(variant & relevantKeywords))
            ShaderVariants.RecordUse(shader, this, variant & relevantKeywords);
        return lastProgram;
    }

    public bool HasProgram(ulong variant) => programs.ContainsKey(variant & relevantKeywords);

    /// <summary>
    /// Returns the program if it is available. Otherwise starts to compile it on another thread and returns null.
    /// </summary>
    public GpuProgram? FindProgram(ulong variant)
    {
        if (stages is null)
            Assemble();
        if (isFaulty || HasProgram(variant))
            return GetProgram(variant);
        if (!compilers.TryGetValue(variant & relevantKeywords, out var compiler))
            (compilers[variant & relevantKeywords] = compiler = CreateCompiler(variant & relevantKeywords)).Start();
        return compiler.IsLinked ? GetProgram(variant) : null;
    }

    /// <summary>
    /// Returns up to three programs that were already used for drawing, the most similar keyword combinations first. The number
    /// is limited, because each attempt takes time in every frame.
    /// </summary>
    public IEnumerable<GpuProgram> FindSubstitutes(ulong variant) =>
        programs
            .Where(static entry => entry.Value.WasUsed)
            .OrderBy(entry => BitOperations.PopCount(entry.Key ^ variant & relevantKeywords))
            .Select(static entry => entry.Value)
            .Take(3);

    /// <summary>Returns the program for a keyword combination, after compiling it if necessary.</summary>
    public GpuProgram Prepare(ulong variant)
    {
        if (stages is null)
            Assemble();
        variant &= relevantKeywords;
        if (!programs.TryGetValue(variant, out GpuProgram? program))
            programs[variant] = program = Compile(variant);
        return program;
    }

    public void Free()
    {
        foreach (ProgramCompiler compiler in compilers.Values)
            compiler.Discard();
        compilers.Clear();
        foreach (GpuProgram program in programs.Values)
            program.Delete();
        programs.Clear();
        lastProgram = null;
    }

    void Assemble()
    {
        StageSource vertex = new(),
            fragment = new();
        stages = (vertex, fragment);
        try
        {
            foreach (var lines in (ReadOnlySpan<List<SourceLine>>)[source.ShaderLines, source.PassLines, source.VertexLines])
                vertex.Add(lines);
            foreach (var lines in (ReadOnlySpan<List<SourceLine>>)[source.ShaderLines, source.PassLines, source.FragmentLines])
                fragment.Add(lines);
        }
        catch (ShaderException e)
        {
            Debug.LogError($"{shader.name}: {e.Message}");
            isFaulty = true;
        }
        relevantKeywords = vertex.GetRelevantKeywords(shader.Keywords) | fragment.GetRelevantKeywords(shader.Keywords);
    }

    GpuProgram Compile(ulong variant)
    {
        compilers.Remove(variant, out var compiler);
        var program = isFaulty ? null : (compiler ?? CreateCompiler(variant)).Finish();
        if (program is null)
            shader.MarkFaulty();
        return program ?? ErrorProgram.Instance;
    }

    ProgramCompiler CreateCompiler(ulong variant) =>
        new(
            $"{shader.name}, pass {(Name == "" ? "without a name" : Name)},",
            shader.DefaultTextures,
            GetStageSource(ShaderType.VertexShader, stages!.Value.Vertex, variant),
            GetStageSource(ShaderType.FragmentShader, stages.Value.Fragment, variant)
        );

    // Leave out irrelevant keywords, because drivers reuse a compiled stage if its source is identical.
    (ShaderType, string, StageSource) GetStageSource(ShaderType type, StageSource stage, ulong variant)
    {
        ulong stageKeywords = variant & stage.GetRelevantKeywords(shader.Keywords);
        string header = ProgramCompiler.GetHeader(type, shader.Keywords, stageKeywords);
        if (type == ShaderType.VertexShader && DrawnObjects.IsEnabled && !stage.ReadsInstanceIndex)
            header += DrawnObjects.Definition;
        return (type, header + shader.Declarations, stage);
    }
}
