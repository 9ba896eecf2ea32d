using System.Numerics;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>A kernel of a compute shader, with its textures, its buffers and a program for each keyword combination.</summary>
sealed class ComputeKernel(ComputeShader shader, ComputeText text, ComputeText.Kernel kernel)
{
    readonly Dictionary<ulong, GpuProgram?> programs = [];
    readonly Dictionary<ulong, ProgramCompiler?> coming = [];

    public string Name => kernel.Name;

    /// <summary>Gets the textures and buffers that were set for this kernel.</summary>
    public PropertySheet Resources { get; } = new();

    /// <summary>
    /// Binds the program. Returns false if it does not compile or if the dispatch must be skipped because the driver is not
    /// ready.
    /// </summary>
    public bool Use(KeywordMask keywords)
    {
        if (FirstDraws.CanWait)
        {
            bool isReady = IsReady(keywords);
            if (FirstDraws.IsRehearsal || !isReady && FirstDraws.AnyCanBeMissing)
            {
                FirstDraws.LeaveOut(isReady, FirstDraws.AnyCanBeMissing);
                return false;
            }
            if (isReady)
                return programs[keywords.Variant] is not null;
            if (StandIn(keywords.Variant) is { } similar && IsReady(keywords with { Variant = similar }))
            {
                FirstDraws.Missing++;
                return true;
            }
        }
        if (Bind(keywords) is not { } program)
            return false;
        if (Device.DrawsNewThingsLater)
            FirstDraws.Note(program, mesh: null);
        return true;
    }

    public void Free()
    {
        foreach (var build in coming.Values)
            build?.Abandon();
        coming.Clear();
        foreach (var program in programs.Values)
            program?.Delete();
        programs.Clear();
    }

    GpuProgram? Bind(KeywordMask keywords)
    {
        if (!programs.TryGetValue(keywords.Variant, out var program))
        {
            if (!coming.Remove(keywords.Variant, out var build))
                build = Build(keywords.Variant);
            programs[keywords.Variant] = program = build?.Finish();
        }
        for (var next = program; next is not null; next = FirstDraws.InPlaceOf(program, mesh: null))
        {
            program = next;
            program.Use(keywords.Switches);
            program.Bind(Resources, shader.Values);
        }
        return program;
    }

    /// <summary>Returns the most similar keyword combination with which the kernel has already run, or null.</summary>
    ulong? StandIn(ulong variant) =>
        programs
            .Where(static known => known.Value is { IsDrawn: true })
            .Select(static known => (ulong?)known.Key)
            .Where(known => known != variant)
            .MinBy(known => BitOperations.PopCount(known!.Value ^ variant));

    /// <summary>
    /// Returns whether the kernel can run without waiting for the driver. Otherwise other threads start to prepare it.
    /// </summary>
    bool IsReady(KeywordMask keywords)
    {
        if (!programs.ContainsKey(keywords.Variant))
        {
            if (!coming.TryGetValue(keywords.Variant, out var build))
                (coming[keywords.Variant] = build = Build(keywords.Variant))?.Begin();
            if (build is { IsLinked: false })
                return false;
        }
        if (Bind(keywords) is not { } program || FirstDraws.IsDone(program, mesh: null))
            return true;
        FirstDraws.Begin(program, mesh: null, Resources, shader.Values);
        return false;
    }

    ProgramCompiler? Build(ulong variant)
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
        return new ProgramCompiler($"{shader.name}, kernel {Name},", [], (ShaderType.ComputeShader, header, body));
    }
}
