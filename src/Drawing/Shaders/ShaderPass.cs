using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// A pass of a shader at run time: its tags, its fixed state, and one program for every set of keywords that was asked
/// for. A program that does not compile is replaced by one that draws in a loud colour.
/// </summary>
sealed class ShaderPass(Shader shader, PassText text)
{
    static readonly int lightMode = Shader.TagToID("LightMode");

    readonly Dictionary<ulong, GpuProgram> programs = [];
    readonly HashSet<ulong> noted = [];
    (StageText Vertex, StageText Fragment)? stages;
    bool isFaulty = text.IsFaulty;
    ulong relevant;
    ulong lastVariant;
    GpuProgram? last;

    public string Name => text.Name;
    public PassState State => text.State;

    /// <summary>The value of the tag "LightMode", by which pipelines choose passes.</summary>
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

    /// <summary>Makes a program that will probably be asked for.</summary>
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
        foreach (var program in programs.Values)
            if (program != LoudProgram.Instance)
                Bindings.DeleteProgram(program.Handle);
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
            vertex.Add([.. text.Shared, .. text.Common, .. text.Vertex]);
            fragment.Add([.. text.Shared, .. text.Common, .. text.Fragment]);
        }
        catch (ShaderException e)
        {
            Debug.LogError($"{shader.name}: {e.Message}");
            isFaulty = true;
        }
        // Keywords that the text does not mention make no difference to it.
        string all = vertex.ToString() + fragment;
        for (int i = 0; i < shader.Keywords.Keywords.Count; i++)
            if (all.Contains(KeywordSet.Name(shader.Keywords.Keywords[i]), StringComparison.Ordinal))
                relevant |= 1ul << i;
    }

    GpuProgram Compile(ulong variant)
    {
        var program = isFaulty
            ? null
            : ProgramCompiler.Build(
                $"{shader.name}, pass {(Name == "" ? "without a name" : Name)},",
                shader.DefaultTextures,
                (ShaderType.VertexShader, Header(ShaderType.VertexShader, variant), stages!.Value.Vertex),
                (ShaderType.FragmentShader, Header(ShaderType.FragmentShader, variant), stages.Value.Fragment)
            );
        if (program is null)
            shader.MarkBroken();
        return program ?? LoudProgram.Instance;
    }

    string Header(ShaderType stage, ulong variant) =>
        ProgramCompiler.Header(stage, shader.Keywords, variant) + shader.Declarations;
}
