using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>One kernel at run time: the textures and buffers set for it, and a program for every set of keywords.</summary>
sealed class ComputeKernel(ComputeShader shader, ComputeText text, ComputeText.Kernel kernel)
{
    readonly Dictionary<ulong, GpuProgram?> programs = [];

    public string Name => kernel.Name;

    /// <summary>The kernel's own textures and buffers.</summary>
    public PropertySheet Resources { get; } = new();

    /// <summary>Makes the kernel ready to run; false when it does not compile.</summary>
    public bool Use(KeywordMask keywords)
    {
        if (!programs.TryGetValue(keywords.Variant, out var program))
            programs[keywords.Variant] = program = Compile(keywords.Variant);
        if (program is null)
            return false;
        program.Use(keywords.Switches);
        program.Bind(Resources, shader.Values);
        return true;
    }

    public void Free()
    {
        foreach (var program in programs.Values)
            if (program is not null)
                Bindings.DeleteProgram(program.Handle);
        programs.Clear();
    }

    GpuProgram? Compile(ulong variant)
    {
        var body = new StageText();
        try
        {
            body.Add([.. text.Common, .. kernel.Lines]);
        }
        catch (ShaderException e)
        {
            Debug.LogError($"{shader.name}: {e.Message}");
            return null;
        }
        string header = ProgramCompiler.Header(ShaderType.ComputeShader, text.Keywords, variant) + kernel.LocalSize;
        return new ProgramCompiler($"{shader.name}, kernel {Name},", [], (ShaderType.ComputeShader, header, body)).Finish();
    }
}
