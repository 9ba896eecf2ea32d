/*
 * Builds GPU programs from stage sources. Header writes the lines that set one stage and keyword
 * variant apart, and Build joins headers and bodies, asks ProgramCache for a stored binary, and
 * otherwise compiles, links and stores the result. Faults are logged through the stage's own text,
 * which turns the driver's positions into files and lines.
 */
using System.Text;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>Turns stages into a linked program, or takes it from the cache of earlier runs.</summary>
static class ProgramCompiler
{
    /// <summary>Every stage begins with the same first lines; which one it is, it learns from a definition.</summary>
    public static string Header(ShaderType stage, KeywordList keywords, ulong variant)
    {
        // GLSL wants the version first and extensions before any declaration, so nothing may be
        // put ahead of these.
        var text = new StringBuilder("#version 450 core\n");
        text.Append(
            stage switch
            {
                ShaderType.VertexShader => "#extension GL_ARB_shader_draw_parameters : require\n#define VERTEX 1\n",
                ShaderType.FragmentShader => "#define FRAGMENT 1\n",
                _ => "#define COMPUTE 1\n",
            }
        );
        // Bit i of the variant stands for keyword i: variant 5 defines the first and the third.
        // The list must fit in 64 bits.
        for (int i = 0; i < keywords.Keywords.Count; i++)
            if ((variant >> i & 1) != 0)
                text.Append("#define ").Append(KeywordSet.Name(keywords.Keywords[i])).Append(" 1\n");
        if (keywords.Switches.Count > 0)
            text.Append("uniform uint ").Append(GpuProgram.SwitchesName).Append(";\n");
        // A switch is a test of one bit in a uniform, the third one with mask 4, so it can change
        // without another program. It works in an if, not in an #if.
        for (int i = 0; i < keywords.Switches.Count; i++)
            text.Append("#define ")
                .Append(KeywordSet.Name(keywords.Switches[i]))
                .Append($" (({GpuProgram.SwitchesName} & {1u << i}u) != 0u)\n");
        return text.ToString();
    }

    /// <summary>The program; null when it is faulty, after its faults have been logged.</summary>
    /// <param name="stages">Header and body of each stage; the body explains the compiler's complaints.</param>
    public static uint? Build(string name, params ReadOnlySpan<(ShaderType Type, string Header, StageText Body)> stages)
    {
        var gl = Device.Gl;
        var sources = new string[stages.Length];
        // Headers are part of the key, so each variant is cached by itself.
        for (int i = 0; i < stages.Length; i++)
            sources[i] = stages[i].Header + stages[i].Body;
        string key = ProgramCache.Key(sources);
        uint program = gl.CreateProgram();
        // When loading fails, the same program object is compiled into below.
        if (ProgramCache.Load(program, key))
            return program;

        // A faulty stage does not end the loop, so one run logs the faults of all stages; only
        // linking is skipped.
        bool sound = true;
        for (int i = 0; i < stages.Length; i++)
        {
            uint shader = gl.CreateShader(stages[i].Type);
            gl.ShaderSource(shader, sources[i]);
            gl.CompileShader(shader);
            if (gl.GetShader(shader, ShaderParameterName.CompileStatus) == 0)
            {
                Debug.LogError($"{name} does not compile:\n{stages[i].Body.Explain(gl.GetShaderInfoLog(shader))}");
                sound = false;
            }
            gl.AttachShader(program, shader);
            // An attached shader is only marked here and goes away with the program.
            gl.DeleteShader(shader);
        }
        if (sound)
        {
            // Must come before linking to count; it tells the driver that Store will ask for the
            // binary.
            gl.ProgramParameter(program, ProgramParameterPName.BinaryRetrievableHint, 1);
            gl.LinkProgram(program);
            if (gl.GetProgram(program, ProgramPropertyARB.LinkStatus) == 0)
            {
                Debug.LogError($"{name} does not link:\n{stages[^1].Body.Explain(gl.GetProgramInfoLog(program))}");
                sound = false;
            }
        }
        if (!sound)
        {
            gl.DeleteProgram(program);
            return null;
        }
        ProgramCache.Store(program, key);
        return program;
    }
}
