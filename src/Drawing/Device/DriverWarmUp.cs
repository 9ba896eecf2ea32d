using System.Diagnostics;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Prepares the driver for new kinds of draws. Drivers continue to compile when a program is first used with a certain
/// combination of target formats, texture types, vertex layout and fixed state. Another thread therefore makes a first draw
/// without visible result, and the real draws follow when it has finished.
/// </summary>
static class DriverWarmUp
{
    const uint BufferBindingCount = 16;
    const int BufferSize = 1 << 16;
    const uint VertexBufferCount = 3;
    const uint Stride = 256;

    /// <summary>The maximum time per frame for loading shaders that other threads have compiled.</summary>
    static readonly TimeSpan maxLoadTime = TimeSpan.FromMilliseconds(10);

    static readonly Dictionary<int, Task> preparations = [];

    /// <summary>Marks the kinds of draws that the main thread has already made.</summary>
    static readonly Task completed = Task.CompletedTask;

    static TimeSpan loadTime;

    [ThreadStatic]
    static Dictionary<TextureSignature, uint>? textures;

    [ThreadStatic]
    static uint zeroBuffer;

    /// <summary>
    /// Gets or sets whether draws may be skipped while the driver is not ready. The next frame then repeats them.
    /// </summary>
    public static bool CanSkipDraws { get; set; }

    /// <summary>
    /// Gets or sets whether any draw may be skipped, including those that cover the whole target. The caller checks
    /// <see cref="MissingDraws"/> and repeats all draws later.
    /// </summary>
    public static bool CanSkipAnyDraw { get; set; }

    /// <summary>Gets or sets the total number of draws that were skipped or drawn with a substitute since the start.</summary>
    public static long MissingDraws { get; set; }

    /// <summary>Gets or sets whether this is a warm-up run: nothing is drawn, but the driver is prepared for all draws.</summary>
    public static bool IsWarmUpRun { get; set; }

    /// <summary>Gets the total number of skipped draws for which the driver was not ready.</summary>
    public static long NotReadyDraws { get; private set; }

    /// <summary>
    /// Gets the total number of draws in warm-up runs for which the driver was not ready and which a frame cannot skip.
    /// </summary>
    public static long BlockingDraws { get; private set; }

    public static void BeginFrame() => loadTime = TimeSpan.Zero;

    /// <summary>Counts a draw that is skipped.</summary>
    /// <param name="canSkip">Whether the frame can be shown without the draw.</param>
    public static void CountSkippedDraw(bool isReady, bool canSkip)
    {
        MissingDraws++;
        if (isReady)
            return;
        NotReadyDraws++;
        if (!canSkip)
            BlockingDraws++;
    }

    /// <summary>Returns whether the driver is ready for a draw with the current state.</summary>
    public static bool IsReady(GpuProgram program, MeshBase? mesh)
    {
        int key = GetDrawKey(program, mesh);
        if (!preparations.TryGetValue(key, out var task) || !task.IsCompleted)
            return false;
        if (task != completed)
        {
            if (program.IsModifiedByDriver || !program.IsComputeShader && !LoadShader())
                return false;
            preparations[key] = completed;
        }
        program.WasUsed = true;
        return true;
    }

    /// <summary>
    /// Makes the driver load a shader that another thread has compiled, which takes a few milliseconds. Returns false if the time
    /// limit of this frame is exhausted.
    /// </summary>
    static bool LoadShader()
    {
        if (loadTime > maxLoadTime)
            return false;
        long start = Stopwatch.GetTimestamp();
        GL gl = Device.Gl;
        gl.Enable(EnableCap.RasterizerDiscard);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
        gl.Disable(EnableCap.RasterizerDiscard);
        loadTime += Stopwatch.GetElapsedTime(start);
        return true;
    }

    /// <summary>Returns the program to use instead of the bound one, or null to keep it.</summary>
    public static GpuProgram? GetReplacement(GpuProgram program, MeshBase? mesh) =>
        program.IsModifiedByDriver && preparations.GetValueOrDefault(GetDrawKey(program, mesh)) != completed
            ? program.GetSuccessor()
            : null;

    /// <summary>Starts to prepare the driver for a draw with the current state, unless that has already started.</summary>
    public static void StartPreparing(GpuProgram program, MeshBase? mesh, PropertySheet? firstSheet, PropertySheet? secondSheet)
    {
        int key = GetDrawKey(program, mesh);
        // Do not prepare a program that the driver has modified. Its successor is prepared instead.
        if (!program.IsModifiedByDriver && !preparations.ContainsKey(key))
            preparations.Add(key, Prepare(program, mesh, firstSheet, secondSheet));
    }

    /// <summary>Records a draw on the main thread, which prepares the driver by itself.</summary>
    public static void RecordDraw(GpuProgram program, MeshBase? mesh)
    {
        program.WasUsed = true;
        int key = GetDrawKey(program, mesh);
        if (preparations.GetValueOrDefault(key) == completed)
            return;
        preparations[key] = completed;
        program.IsModifiedByDriver = Device.Driver.IsSoftware;
    }

    static int GetDrawKey(GpuProgram program, MeshBase? mesh) =>
        program.IsComputeShader
            ? HashCode.Combine(program, program.TextureFormatHash)
            : HashCode.Combine(
                program,
                program.TextureFormatHash,
                SamplerSettings.BlendsMips,
                RenderTargets.FormatHash,
                StateCache.StateHash,
                mesh?.FormatHash
            );

    static async Task Prepare(GpuProgram program, MeshBase? mesh, PropertySheet? firstSheet, PropertySheet? secondSheet)
    {
        var textureInputs = Array.ConvertAll(
            program.Textures,
            input =>
                (
                    Unit: (uint)input.Unit,
                    Signature: input.GetSignature(firstSheet, secondSheet, out uint sampler),
                    Sampler: SamplerSettings.Copy(sampler)
                )
        );
        var imageOutputs = Array.ConvertAll(
            program.Images,
            image => (Image: image, Signature: image.GetSignature(firstSheet, secondSheet))
        );
        TextureSignature[] targets = program.IsComputeShader ? [] : RenderTargets.GetSignatures();
        FixedState state = StateCache.Current;
        var (configureAttributes, isStreamed) = (mesh?.AttributeSetup, mesh is StreamMesh);
        try
        {
            if (CompilerThreads.Run(DrawOnce) is not { } draw)
                return;
            await draw;
            if (Device.Driver.IsSoftware)
                await DriverShaderCache.WhenWritten();
        }
        catch (Exception e) when (e is InvalidOperationException or NotSupportedException)
        {
            Debug.LogError($"Cannot compile the shaders for {mesh} in advance: {e.Message}");
        }

        void DrawOnce()
        {
            bool isCopied = Device.Driver.IsSoftware;
            uint handle = isCopied ? program.Copy() : program.Handle;
            Device.Gl.UseProgram(handle);
            if (program.IsComputeShader)
                Compute();
            else
                Draw();
            Device.Gl.Finish();
            Device.Gl.UseProgram(0);
            if (isCopied)
                Device.Gl.DeleteProgram(handle);
        }

        void Draw()
        {
            GL gl = Device.Gl;
            uint framebuffer = CreateFramebuffer(targets);
            gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, framebuffer);
            gl.Viewport(0, 0, 1, 1);
            StateCache.Apply(state);
            BindTextures();
            uint vertexArray = gl.CreateVertexArray();
            gl.BindVertexArray(vertexArray);
            configureAttributes?.Invoke(vertexArray);
            for (uint i = 0; i < VertexBufferCount; i++)
                gl.VertexArrayVertexBuffer(vertexArray, i, BindZeroBuffer(), 0, Stride);
            if (isStreamed)
                StreamMesh.ForceFinalMode(vertexArray, BindZeroBuffer());
            gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
            gl.DeleteVertexArray(vertexArray);
            gl.DeleteFramebuffer(framebuffer);
        }

        void Compute()
        {
            GL gl = Device.Gl;
            BindTextures();
            foreach (var (image, signature) in imageOutputs)
                if (signature is { } imageSignature)
                    image.Bind(GetTexture(imageSignature), 0, imageSignature.Dimension, imageSignature.Format);
            BindZeroBuffer();
            gl.DispatchCompute(1, 1, 1);
        }

        void BindTextures()
        {
            foreach (var (unit, signature, sampler) in textureInputs)
            {
                Device.Gl.BindTextureUnit(unit, GetTexture(signature));
                Device.Gl.BindSampler(unit, sampler);
            }
        }
    }

    static uint CreateFramebuffer(TextureSignature[] signatures)
    {
        Attachments attachments = default;
        for (int i = 0; i < signatures.Length; i++)
            if (signatures[i].Format != GraphicsFormat.None)
                attachments[i] = new(GetTexture(signatures[i]), 0, RenderTargetId.AllSlices);
        return Framebuffers.Create(
            attachments,
            FormatInfo.Get(signatures[Attachments.Depth].Format).Class == FormatClass.DepthStencil
        );
    }

    /// <summary>Returns an empty texture. There is one for each format and context.</summary>
    static uint GetTexture(TextureSignature signature)
    {
        textures ??= [];
        return textures.TryGetValue(signature, out uint texture) ? texture : textures[signature] = signature.CreateTexture();
    }

    /// <summary>Returns a buffer of zeros, which is bound to all buffer bindings that the draws may read.</summary>
    static uint BindZeroBuffer()
    {
        if (zeroBuffer != 0)
            return zeroBuffer;
        GL gl = Device.Gl;
        zeroBuffer = gl.CreateBuffer();
        gl.NamedBufferStorage<byte>(zeroBuffer, BufferSize, new byte[BufferSize], BufferStorageMask.None);
        for (uint i = 0; i < BufferBindingCount; i++)
        {
            gl.BindBufferBase(BufferTargetARB.UniformBuffer, i, zeroBuffer);
            gl.BindBufferBase(BufferTargetARB.ShaderStorageBuffer, i, zeroBuffer);
        }
        return zeroBuffer;
    }
}
