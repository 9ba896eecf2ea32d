using System.Numerics;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// A pass of a shader, with its tags, its render state and a program for each keyword combination in use. Programs that do not
/// compile are replaced with one that draws in magenta.
/// </summary>
sealed class ShaderPass(Shader shader, PassText text)
{
    static readonly int lightMode = Shader.TagToID("LightMode");

    readonly Dictionary<ulong, GpuProgram> programs = [];
    readonly Dictionary<ulong, ProgramCompiler> coming = [];
    readonly HashSet<ulong> noted = [];
    (StageText Vertex, StageText Fragment)? stages;
    bool isFaulty = text.IsFaulty;
    ulong relevant;
    ulong lastVariant;
    GpuProgram? last;

    public string Name => text.Name;
    public PassState State => text.State;

    /// <summary>Gets the value of the "LightMode" tag, by which pipelines select passes.</summary>
    public int LightMode { get; } = text.Tags.GetValueOrDefault(lightMode);

    public int Tag(int tag) => text.Tags.GetValueOrDefault(tag);

    public GpuProgram Program(ulong variant)
    {
        if (last is not null && variant == lastVariant)
            return last;
        lastVariant = variant;
        last = Prepare(variant);
        if (noted.Add(variant & relevant))
            ShaderVariants.Note(shader, this, variant & relevant);
        return last;
    }

    public bool HasProgram(ulong variant) => programs.ContainsKey(variant & relevant);

    /// <summary>
    /// Returns the program if it is available. Otherwise starts to compile it on another thread and returns null.
    /// </summary>
    public GpuProgram? FindProgram(ulong variant)
    {
        if (stages is null)
            Assemble();
        if (isFaulty || HasProgram(variant))
            return Program(variant);
        if (!coming.TryGetValue(variant & relevant, out var build))
            (coming[variant & relevant] = build = Build(variant & relevant)).Begin();
        return build.IsLinked ? Program(variant) : null;
    }

    /// <summary>
    /// Returns up to three programs that were already used for drawing, the most similar keyword combinations first. The number
    /// is limited, because each attempt takes time in every frame.
    /// </summary>
    public IEnumerable<GpuProgram> StandIns(ulong variant) =>
        programs
            .Where(static known => known.Value.IsDrawn)
            .OrderBy(known => BitOperations.PopCount(known.Key ^ variant & relevant))
            .Select(static known => known.Value)
            .Take(3);

    /// <summary>Compiles a program that will probably be needed.</summary>
    public GpuProgram Prepare(ulong variant)
    {
        if (stages is null)
            Assemble();
        variant &= relevant;
        if (!programs.TryGetValue(variant, out GpuProgram? program))
            programs[variant] = program = Compile(variant);
        return program;
    }

    public void Free()
    {
        foreach (ProgramCompiler build in coming.Values)
            build.Abandon();
        coming.Clear();
        foreach (GpuProgram program in programs.Values)
            program.Delete();
        programs.Clear();
        last = null;
    }

    void Assemble()
    {
        StageText vertex = new(),
            fragment = new();
        stages = (vertex, fragment);
        try
        {
            foreach (var lines in (ReadOnlySpan<List<SourceLine>>)[text.Shared, text.Common, text.Vertex])
                vertex.Add(lines);
            foreach (var lines in (ReadOnlySpan<List<SourceLine>>)[text.Shared, text.Common, text.Fragment])
                fragment.Add(lines);
        }
        catch (ShaderException e)
        {
            Debug.LogError($"{shader.name}: {e.Message}");
            isFaulty = true;
        }
        relevant = vertex.Relevant(shader.Keywords) | fragment.Relevant(shader.Keywords);
    }

    GpuProgram Compile(ulong variant)
    {
        coming.Remove(variant, out var build);
        var program = isFaulty ? null : (build ?? Build(variant)).Finish();
        if (program is null)
            shader.MarkBroken();
        return program ?? LoudProgram.Instance;
    }

    ProgramCompiler Build(ulong variant) =>
        new(
            $"{shader.name}, pass {(Name == "" ? "without a name" : Name)},",
            shader.DefaultTextures,
            Source(ShaderType.VertexShader, stages!.Value.Vertex, variant),
            Source(ShaderType.FragmentShader, stages.Value.Fragment, variant)
        );

    // Leave out irrelevant keywords, because drivers reuse a compiled stage if its source is identical.
    (ShaderType, string, StageText) Source(ShaderType type, StageText stage, ulong variant)
    {
        ulong relevant = variant & stage.Relevant(shader.Keywords);
        string header = ProgramCompiler.Header(type, shader.Keywords, relevant);
        if (type == ShaderType.VertexShader && DrawnObjects.AreUsed && !stage.CountsInstances)
            header += DrawnObjects.Definition;
        return (type, header + shader.Declarations, stage);
    }
}
