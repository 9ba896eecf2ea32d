using System.Diagnostics;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Prepares the driver for new kinds of draws. Drivers continue to compile when a program is first used with a certain
/// combination of target formats, texture types, vertex layout and fixed state. Another thread therefore makes a first draw
/// without visible result, and the real draws follow when it has finished.
/// </summary>
static class FirstDraws
{
    const uint Buffers = 16;
    const int BufferSize = 1 << 16;
    const uint VertexBuffers = 3;
    const uint Stride = 256;

    /// <summary>The maximum time per frame for loading shaders that other threads have compiled.</summary>
    static readonly TimeSpan mostLoading = TimeSpan.FromMilliseconds(10);

    static readonly Dictionary<int, Task> known = [];

    /// <summary>Marks the kinds of draws that the main thread has already made.</summary>
    static readonly Task drawn = Task.CompletedTask;

    static TimeSpan loading;

    [ThreadStatic]
    static Dictionary<TextureForm, uint>? textures;

    [ThreadStatic]
    static uint zeros;

    /// <summary>
    /// Gets or sets whether draws may be skipped while the driver is not ready. The next frame then repeats them.
    /// </summary>
    public static bool CanWait { get; set; }

    /// <summary>
    /// Gets or sets whether any draw may be skipped, including those that cover the whole target. The caller checks
    /// <see cref="Missing"/> and repeats all draws later.
    /// </summary>
    public static bool AnyCanBeMissing { get; set; }

    /// <summary>Gets or sets the number of draws that were skipped or drawn with a substitute.</summary>
    public static long Missing { get; set; }

    /// <summary>Gets or sets whether this is a warm-up run: nothing is drawn, but the driver is prepared for all draws.</summary>
    public static bool IsRehearsal { get; set; }

    /// <summary>Gets the number of draws in warm-up runs for which the driver was not ready.</summary>
    public static long Unready { get; private set; }

    /// <summary>
    /// Gets the number of draws in warm-up runs for which a frame would have to wait, because they cannot be skipped.
    /// </summary>
    public static long Awaited { get; private set; }

    public static void BeginFrame() => loading = TimeSpan.Zero;

    /// <summary>Counts a draw that is skipped.</summary>
    /// <param name="canBeMissing">Whether the frame can be shown without the draw.</param>
    public static void LeaveOut(bool isReady, bool canBeMissing)
    {
        Missing++;
        if (isReady)
            return;
        Unready++;
        if (!canBeMissing)
            Awaited++;
    }

    /// <summary>Returns whether the driver is ready for a draw with the current state.</summary>
    public static bool IsDone(GpuProgram program, MeshBase? mesh)
    {
        int kind = KindOf(program, mesh);
        if (!known.TryGetValue(kind, out var task) || !task.IsCompleted)
            return false;
        if (task != drawn)
        {
            if (program.IsWorn || !program.Computes && !Load())
                return false;
            known[kind] = drawn;
        }
        program.IsDrawn = true;
        return true;
    }

    /// <summary>
    /// Makes the driver load a shader that another thread has compiled, which takes a few milliseconds. Returns false if the time
    /// limit of this frame is exhausted.
    /// </summary>
    static bool Load()
    {
        if (loading > mostLoading)
            return false;
        long start = Stopwatch.GetTimestamp();
        GL gl = Device.Gl;
        gl.Enable(EnableCap.RasterizerDiscard);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
        gl.Disable(EnableCap.RasterizerDiscard);
        loading += Stopwatch.GetElapsedTime(start);
        return true;
    }

    /// <summary>Returns the program to use instead of the bound one, or null to keep it.</summary>
    public static GpuProgram? InPlaceOf(GpuProgram program, MeshBase? mesh) =>
        program.IsWorn && known.GetValueOrDefault(KindOf(program, mesh)) != drawn ? program.Successor() : null;

    /// <summary>Starts to prepare the driver for a draw with the current state, unless that has already started.</summary>
    public static void Begin(GpuProgram program, MeshBase? mesh, PropertySheet? first, PropertySheet? second)
    {
        int kind = KindOf(program, mesh);
        // Do not prepare a program that the driver has modified. Its successor is prepared instead.
        if (!program.IsWorn && !known.ContainsKey(kind))
            known.Add(kind, Prepare(program, mesh, first, second));
    }

    /// <summary>Records a draw on the main thread, which prepares the driver by itself.</summary>
    public static void Note(GpuProgram program, MeshBase? mesh)
    {
        program.IsDrawn = true;
        int kind = KindOf(program, mesh);
        if (known.GetValueOrDefault(kind) == drawn)
            return;
        known[kind] = drawn;
        program.IsWorn = Device.Driver.IsSoftware;
    }

    static int KindOf(GpuProgram program, MeshBase? mesh) =>
        program.Computes
            ? HashCode.Combine(program, program.TextureForms)
            : HashCode.Combine(
                program,
                program.TextureForms,
                SamplerSettings.BlendsLevels,
                RenderTargets.Form,
                StateCache.Form,
                mesh?.Form
            );

    static async Task Prepare(GpuProgram program, MeshBase? mesh, PropertySheet? first, PropertySheet? second)
    {
        var read = Array.ConvertAll(
            program.Textures,
            input =>
                (
                    Unit: (uint)input.Unit,
                    Form: input.FormOf(first, second, out uint sampler),
                    Sampler: SamplerSettings.Copy(sampler)
                )
        );
        var written = Array.ConvertAll(program.Images, image => (Image: image, Form: image.FormOf(first, second)));
        TextureForm[] targets = program.Computes ? [] : RenderTargets.Forms();
        FixedState state = StateCache.Current;
        var (connect, isStreamed) = (mesh?.Channels, mesh is StreamMesh);
        try
        {
            if (CompilerThreads.Run(Use) is not { } drawing)
                return;
            await drawing;
            if (Device.Driver.IsSoftware)
                await DriverFiles.Written();
        }
        catch (Exception e) when (e is InvalidOperationException or NotSupportedException)
        {
            Debug.LogError($"Cannot compile the shaders for {mesh} in advance: {e.Message}");
        }

        void Use()
        {
            bool isCopied = Device.Driver.IsSoftware;
            uint handle = isCopied ? program.Copy() : program.Handle;
            Device.Gl.UseProgram(handle);
            if (program.Computes)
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
            uint framebuffer = Target(targets);
            gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, framebuffer);
            gl.Viewport(0, 0, 1, 1);
            StateCache.Apply(state);
            BindTextures();
            uint vertexArray = gl.CreateVertexArray();
            gl.BindVertexArray(vertexArray);
            connect?.Invoke(vertexArray);
            for (uint i = 0; i < VertexBuffers; i++)
                gl.VertexArrayVertexBuffer(vertexArray, i, Zeros(), 0, Stride);
            if (isStreamed)
                StreamMesh.Settle(vertexArray, Zeros());
            gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
            gl.DeleteVertexArray(vertexArray);
            gl.DeleteFramebuffer(framebuffer);
        }

        void Compute()
        {
            GL gl = Device.Gl;
            BindTextures();
            foreach (var (image, form) in written)
                if (form is { } there)
                    image.Bind(Texture(there), 0, there.Dimension, there.Format);
            Zeros();
            gl.DispatchCompute(1, 1, 1);
        }

        void BindTextures()
        {
            foreach (var (unit, form, sampler) in read)
            {
                Device.Gl.BindTextureUnit(unit, Texture(form));
                Device.Gl.BindSampler(unit, sampler);
            }
        }
    }

    static uint Target(TextureForm[] forms)
    {
        Attachments attachments = default;
        for (int i = 0; i < forms.Length; i++)
            if (forms[i].Format != GraphicsFormat.None)
                attachments[i] = new(Texture(forms[i]), 0, RenderTargetId.AllSlices);
        return Framebuffers.Make(attachments, FormatInfo.Of(forms[Attachments.Depth].Format).Class == FormatClass.DepthStencil);
    }

    /// <summary>Returns an empty texture. There is one for each format and context.</summary>
    static uint Texture(TextureForm form)
    {
        textures ??= [];
        return textures.TryGetValue(form, out uint texture) ? texture : textures[form] = form.Make();
    }

    /// <summary>Returns a buffer of zeros, which is bound to all buffer bindings that the draws may read.</summary>
    static uint Zeros()
    {
        if (zeros != 0)
            return zeros;
        GL gl = Device.Gl;
        zeros = gl.CreateBuffer();
        gl.NamedBufferStorage<byte>(zeros, BufferSize, new byte[BufferSize], BufferStorageMask.None);
        for (uint i = 0; i < Buffers; i++)
        {
            gl.BindBufferBase(BufferTargetARB.UniformBuffer, i, zeros);
            gl.BindBufferBase(BufferTargetARB.ShaderStorageBuffer, i, zeros);
        }
        return zeros;
    }
}
