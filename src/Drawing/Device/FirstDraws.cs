using System.Diagnostics;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Drivers go on compiling when a program is first drawn with: for the formats of the targets, the kinds of textures and vertices, and the
/// fixed state of that draw. So the first draw of each kind goes nowhere, on another thread, and the real ones follow when it is done.
/// </summary>
static class FirstDraws
{
    const uint Buffers = 16;
    const int BufferSize = 1 << 16;
    const uint VertexBuffers = 3;
    const uint Stride = 256;

    /// <summary>Of each frame, for what other threads have compiled.</summary>
    static readonly TimeSpan mostLoading = TimeSpan.FromMilliseconds(10);

    static readonly Dictionary<int, Task> known = [];

    /// <summary>Stands for those that the main thread has drawn.</summary>
    static readonly Task drawn = Task.CompletedTask;

    static TimeSpan loading;

    [ThreadStatic]
    static Dictionary<TextureForm, uint>? textures;

    [ThreadStatic]
    static uint zeros;

    /// <summary>The next frame draws the same again, so what the driver is not ready for can be left out of this one.</summary>
    public static bool CanWait { get; set; }

    /// <summary>Whoever draws looks at <see cref="Missing"/> and draws all of it again: nothing is waited for.</summary>
    public static bool AnyCanBeMissing { get; set; }

    /// <summary>Counts the draws that were left out, or have another look for now.</summary>
    public static long Missing { get; set; }

    /// <summary>Nothing is drawn: what would be tells what the driver has to be prepared for.</summary>
    public static bool IsRehearsal { get; set; }

    /// <summary>Counts what could not have been drawn in rehearsals, whatever it looks like.</summary>
    public static long Unready { get; private set; }

    /// <summary>Counts those among them that a frame would have to wait for.</summary>
    public static long Awaited { get; private set; }

    public static void BeginFrame() => loading = TimeSpan.Zero;

    /// <param name="canBeMissing">Frames go on without it.</param>
    public static void LeaveOut(bool isReady, bool canBeMissing)
    {
        Missing++;
        if (isReady)
            return;
        Unready++;
        if (!canBeMissing)
            Awaited++;
    }

    /// <summary>Whether the driver is prepared for a draw with the state that has just been set.</summary>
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
    /// Has the driver take over from its files what another thread has compiled for the next draw, which takes some milliseconds; false when
    /// this frame has no time left for it.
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

    /// <summary>The program to go on with after the one that has just been bound; null when that one is right for such a draw.</summary>
    public static GpuProgram? InPlaceOf(GpuProgram program, MeshBase? mesh) =>
        program.IsWorn && known.GetValueOrDefault(KindOf(program, mesh)) != drawn ? program.Successor() : null;

    /// <summary>Begins to prepare the driver for such a draw, unless that has begun.</summary>
    public static void Begin(GpuProgram program, MeshBase? mesh, PropertySheet? first, PropertySheet? second)
    {
        int kind = KindOf(program, mesh);
        // A worn one waits for its successor.
        if (!program.IsWorn && !known.ContainsKey(kind))
            known.Add(kind, Prepare(program, mesh, first, second));
    }

    /// <summary>The draw itself makes the driver prepare itself.</summary>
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
            Debug.LogError($"the driver cannot be prepared for {mesh}: {e.Message}");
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

    /// <summary>One for each form and context.</summary>
    static uint Texture(TextureForm form)
    {
        textures ??= [];
        return textures.TryGetValue(form, out uint texture) ? texture : textures[form] = form.Make();
    }

    /// <summary>What all buffers hold that the draws read.</summary>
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
