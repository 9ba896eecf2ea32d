using System.Text;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>Compiles and links a program, or loads it from <see cref="ProgramCache"/>.</summary>
/// <param name="defaults">The names of the default textures by property ID.</param>
/// <param name="stages">The header and body of each stage. The body maps compiler errors to files and lines.</param>
sealed class ProgramCompiler(
    string name,
    Dictionary<int, string> defaults,
    params (ShaderType Type, string Header, StageSource Body)[] stages
)
{
    static long lastWaitFrame = -1;

    Task<(uint Program, string[] Sources)>? linkTask;

    /// <summary>Gets whether the current frame has already waited for a program.</summary>
    public static bool HasWaited => lastWaitFrame == Device.FrameNumber;

    /// <summary>Returns the first lines of a stage: the version, a definition of the stage, and the keywords.</summary>
    public static string GetHeader(ShaderType stage, KeywordList keywords, ulong variant)
    {
        var text = new StringBuilder("#version 450 core\n");
        text.Append(
            stage switch
            {
                ShaderType.VertexShader => """
                #extension GL_ARB_shader_draw_parameters : require
                #define VERTEX 1
                #define CurrentInstance (gl_BaseInstanceARB + gl_InstanceID)

                """,
                ShaderType.FragmentShader => "#define FRAGMENT 1\n",
                _ => "#define COMPUTE 1\n",
            }
        );
        for (int i = 0; i < keywords.Keywords.Count; i++)
            text.Append(keywords.GetDefinition(keywords.Keywords[i], (variant >> i & 1) != 0));
        if (keywords.Switches.Count > 0)
            text.Append("uniform uint ").Append(GpuProgram.SwitchesName).Append(";\n");
        for (int i = 0; i < keywords.Switches.Count; i++)
            text.Append("#define ")
                .Append(KeywordSet.GetName(keywords.Switches[i]))
                .Append($" (({GpuProgram.SwitchesName} & {1u << i}u) != 0u)\n");
        return text.ToString();
    }

    /// <summary>Gets whether no other thread is working on the program.</summary>
    public bool IsLinked => linkTask is null or { IsCompleted: true };

    /// <summary>Starts to compile on another thread.</summary>
    public void Start() => linkTask = CompilerThreads.Run(Link);

    /// <summary>Deletes the program as soon as another thread has finished compiling it.</summary>
    public void Discard() =>
        linkTask?.ContinueWith(
            static linked => Device.Gl.DeleteProgram(linked.Result.Program),
            TaskContinuationOptions.OnlyOnRanToCompletion | TaskContinuationOptions.ExecuteSynchronously
        );

    /// <summary>
    /// Returns the program after waiting for its compilation. If it contains errors, logs them and returns null.
    /// </summary>
    public GpuProgram? Finish()
    {
        lastWaitFrame = Device.FrameNumber;
        uint program = 0;
        try
        {
            var finishedTask = linkTask;
            // The task would keep the sources in memory, which are long.
            linkTask = null;
            (program, string[] sources) = finishedTask is { IsCanceled: false } ? finishedTask.GetAwaiter().GetResult() : Link();
            return new(program, ProgramReflection.Read(program, sources, defaults), this)
            {
                IsComputeShader = stages[0].Type == ShaderType.ComputeShader,
            };
        }
        catch (NotSupportedException e)
        {
            Debug.LogError($"{name} {e.Message}");
            Bindings.DeleteProgram(program);
            return null;
        }
    }

    /// <summary>Compiles and links the program or loads it from the cache. Its inputs have no bindings yet.</summary>
    public (uint Program, string[] Sources) Link()
    {
        string[] sources = Array.ConvertAll(stages, static stage => stage.Header + stage.Body);
        string key = ProgramCache.CreateKey(sources);
        uint program = Device.Gl.CreateProgram();
        if (ProgramCache.Load(program, key))
            return (program, sources);
        try
        {
            Compile(program, sources);
        }
        catch (NotSupportedException)
        {
            Device.Gl.DeleteProgram(program);
            throw;
        }
        ProgramCache.Store(program, key);
        return (program, sources);
    }

    void Compile(uint program, string[] sources)
    {
        GL gl = Device.Gl;
        string errors = "";
        Span<uint> shaders = stackalloc uint[stages.Length];
        for (int i = 0; i < stages.Length; i++)
        {
            uint shader = shaders[i] = gl.CreateShader(stages[i].Type);
            gl.ShaderSource(shader, sources[i]);
            gl.CompileShader(shader);
            if (gl.GetShader(shader, ShaderParameterName.CompileStatus) == 0)
                errors += '\n' + stages[i].Body.MapLocations(gl.GetShaderInfoLog(shader));
            gl.AttachShader(program, shader);
            gl.DeleteShader(shader);
        }
        if (errors != "")
            throw new NotSupportedException("does not compile:" + errors);
        gl.ProgramParameter(program, ProgramParameterPName.BinaryRetrievableHint, 1);
        gl.LinkProgram(program);
        if (gl.GetProgram(program, ProgramPropertyARB.LinkStatus) == 0)
            throw new NotSupportedException($"does not link:\n{stages[^1].Body.MapLocations(gl.GetProgramInfoLog(program))}");
        // Otherwise the driver keeps the compiled stages in memory.
        foreach (uint shader in shaders)
            gl.DetachShader(program, shader);
    }
}
