using System.Numerics;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>A kernel of a compute shader, with its textures, its buffers and a program for each keyword combination.</summary>
sealed class ComputeKernel(ComputeShader shader, ComputeSource source, ComputeSource.Kernel kernel)
{
    readonly Dictionary<ulong, GpuProgram?> programs = [];
    readonly Dictionary<ulong, ProgramCompiler?> compilers = [];

    public string Name => kernel.Name;

    /// <summary>Gets the textures and buffers that were set for this kernel.</summary>
    public PropertySheet Resources { get; } = new();

    /// <summary>
    /// Binds the program. Returns false if it does not compile, or if the dispatch must be skipped because the driver has not
    /// prepared the program yet.
    /// </summary>
    public bool Use(KeywordMask keywords)
    {
        if (DriverWarmUp.CanSkipDraws)
        {
            bool isReady = IsReady(keywords);
            if (DriverWarmUp.IsWarmUpRun || !isReady && DriverWarmUp.CanSkipAnyDraw)
            {
                DriverWarmUp.CountSkippedDraw(isReady, DriverWarmUp.CanSkipAnyDraw);
                return false;
            }
            if (isReady)
                return programs[keywords.Variant] is not null;
            if (FindSubstitute(keywords.Variant) is { } substitute && IsReady(keywords with { Variant = substitute }))
            {
                DriverWarmUp.MissingDraws++;
                return true;
            }
        }
        if (Bind(keywords) is not { } program)
            return false;
        if (Device.CompilesInBackground)
            DriverWarmUp.RecordDraw(program, mesh: null);
        return true;
    }

    public void Free()
    {
        foreach (var compiler in compilers.Values)
            compiler?.Discard();
        compilers.Clear();
        foreach (var program in programs.Values)
            program?.Delete();
        programs.Clear();
    }

    GpuProgram? Bind(KeywordMask keywords)
    {
        if (!programs.TryGetValue(keywords.Variant, out var program))
        {
            if (!compilers.Remove(keywords.Variant, out var compiler))
                compiler = CreateCompiler(keywords.Variant);
            programs[keywords.Variant] = program = compiler?.Finish();
        }
        for (var replacement = program; replacement is not null; replacement = DriverWarmUp.GetReplacement(program, mesh: null))
        {
            program = replacement;
            program.Use(keywords.Switches);
            program.Bind(Resources, shader.Values);
        }
        return program;
    }

    /// <summary>Returns the most similar keyword combination with which the kernel has already run, or null.</summary>
    ulong? FindSubstitute(ulong variant) =>
        programs
            .Where(static entry => entry.Value is { WasUsed: true })
            .Select(static entry => (ulong?)entry.Key)
            .Where(entry => entry != variant)
            .MinBy(entry => BitOperations.PopCount(entry!.Value ^ variant));

    /// <summary>
    /// Returns whether the kernel can run without waiting for the driver. Otherwise other threads start to prepare it.
    /// </summary>
    bool IsReady(KeywordMask keywords)
    {
        if (!programs.ContainsKey(keywords.Variant))
        {
            if (!compilers.TryGetValue(keywords.Variant, out var compiler))
                (compilers[keywords.Variant] = compiler = CreateCompiler(keywords.Variant))?.Start();
            if (compiler is { IsLinked: false })
                return false;
        }
        if (Bind(keywords) is not { } program || DriverWarmUp.IsReady(program, mesh: null))
            return true;
        DriverWarmUp.StartPreparing(program, mesh: null, Resources, shader.Values);
        return false;
    }

    ProgramCompiler? CreateCompiler(ulong variant)
    {
        var body = new StageSource();
        try
        {
            body.Add([.. source.SharedLines, .. kernel.Lines]);
        }
        catch (ShaderException e)
        {
            Debug.LogError($"{shader.name}: {e.Message}");
            return null;
        }
        string header = ProgramCompiler.GetHeader(ShaderType.ComputeShader, source.Keywords, variant) + kernel.LocalSize;
        return new ProgramCompiler($"{shader.name}, kernel {Name},", [], (ShaderType.ComputeShader, header, body));
    }
}
