/*
 * Records compute work as small structs in a command list and carries it out when their Run
 * methods are called. Each public method swaps its shader, buffer or other object for an integer
 * from AddObject, and Run uses that integer to fetch the object from the list again. Numeric
 * values pass through SetComputeValue, which stores them as raw bytes behind the command. They
 * belong to the shader as a whole, while textures and buffers are set for one kernel, so each
 * kernel that uses a resource needs its own call.
 */
using System.Runtime.InteropServices;

namespace Engine.Rendering;

// Compute commands. The compute shader keeps the values that are set here. Later commands see everything that a kernel wrote.
public sealed partial class CommandBuffer
{
    /// <summary>
    /// The span points at the parameter itself, which lives only until this method returns, so the
    /// bytes must be taken during the call.
    /// </summary>
    public void SetComputeFloat(ComputeShader shader, int id, float value) =>
        SetComputeValue(shader, id, ValueKind.Float, new ReadOnlySpan<float>(in value));

    public void SetComputeInt(ComputeShader shader, int id, int value) =>
        SetComputeValue(shader, id, ValueKind.Int, new ReadOnlySpan<int>(in value));

    public void SetComputeVector(ComputeShader shader, int id, Vector4 value) =>
        SetComputeValue(shader, id, ValueKind.Vector, new ReadOnlySpan<Vector4>(in value));

    /// <summary>
    /// Uses the same kind as a single vector; only the data length tells them apart. Three vectors
    /// arrive in Run as 48 bytes, or 12 words.
    /// </summary>
    public void SetComputeVectorArray(ComputeShader shader, int id, ReadOnlySpan<Vector4> values) =>
        SetComputeValue(shader, id, ValueKind.Vector, values);

    public void SetComputeMatrix(ComputeShader shader, int id, in Matrix4x4 value) =>
        SetComputeValue(shader, id, ValueKind.Matrix, new ReadOnlySpan<Matrix4x4>(in value));

    /// <summary>
    /// Sets a texture of a kernel. An image that the kernel reads or writes per texel uses the given mip level.
    /// </summary>
    public void SetComputeTexture(ComputeShader shader, int kernel, int id, RenderTargetId texture, int mip = 0) =>
        commands.Add(new ComputeTexture(commands.AddObject(shader), kernel, id, new(commands, texture), mip));

    /// <summary>
    /// A null buffer is recorded as well, and Run passes it on to SetBuffer as null.
    /// </summary>
    public void SetComputeBuffer(ComputeShader shader, int kernel, int id, ComputeBuffer? buffer) =>
        commands.Add(new ComputeBufferValue(commands.AddObject(shader), kernel, id, commands.AddObject(buffer)));

    public void Dispatch(ComputeShader shader, int kernel, int groupsX, int groupsY, int groupsZ) =>
        commands.Add(new DirectDispatch(commands.AddObject(shader), kernel, groupsX, groupsY, groupsZ));

    /// <summary>Dispatches a kernel with three group counts that are stored in a buffer at a byte offset.</summary>
    public void DispatchIndirect(ComputeShader shader, int kernel, ComputeBuffer arguments, int offset = 0) =>
        commands.Add(new IndirectDispatch(commands.AddObject(shader), kernel, commands.AddObject(arguments), offset));

    /// <summary>Copies the data immediately and writes it to the buffer when the command is executed.</summary>
    public void SetBufferData<T>(ComputeBuffer buffer, ReadOnlySpan<T> data, int firstRecord = 0)
        where T : unmanaged
    {
        var bytes = MemoryMarshal.AsBytes(data);
        // The offset is counted in the buffer's stride, not in the size of T: with a stride of 16,
        // firstRecord 4 starts at byte 64. The check happens while recording, before a command is
        // added.
        buffer.CheckRange(bytes.Length, firstRecord * buffer.stride);
        commands.Add(new BufferWrite(commands.AddObject(buffer), firstRecord * buffer.stride), bytes);
    }

    public void SetBufferData<T>(ComputeBuffer buffer, T[] data)
        where T : unmanaged => SetBufferData<T>(buffer, data.AsSpan());

    /// <summary>
    /// Views the list's own storage without an extra array and covers its Count items, not its
    /// capacity.
    /// </summary>
    public void SetBufferData<T>(ComputeBuffer buffer, List<T> data)
        where T : unmanaged => SetBufferData<T>(buffer, CollectionsMarshal.AsSpan(data));

    /// <summary>
    /// Nothing here ties T to the kind, so each caller must pass a matching pair.
    /// </summary>
    void SetComputeValue<T>(ComputeShader shader, int id, ValueKind kind, ReadOnlySpan<T> values)
        where T : unmanaged =>
        commands.Add(new ComputeValue(commands.AddObject(shader), id, kind), MemoryMarshal.AsBytes(values));

    readonly record struct ComputeValue(int Shader, int Id, ValueKind Kind) : ICommand<ComputeValue>
    {
        public static void Run(in ComputeValue c, CommandList list, ReadOnlySpan<byte> data) =>
            list.Get<ComputeShader>(c.Shader).Values.Set(c.Id, c.Kind, MemoryMarshal.Cast<byte, uint>(data));
    }

    readonly record struct ComputeTexture(int Shader, int Kernel, int Id, RecordedTarget Texture, int Mip)
        : ICommand<ComputeTexture>
    {
        public static void Run(in ComputeTexture c, CommandList list, ReadOnlySpan<byte> _)
        {
            RenderTargetId id = c.Texture.GetId(list);
            // The mip can come from the argument or from the target id, and the larger one wins
            // rather than their sum: 0 and 2 give 2, 3 and 2 give 3.
            list.Get<ComputeShader>(c.Shader).SetTexture(c.Kernel, c.Id, RenderTargets.Resolve(id), Math.Max(c.Mip, id.Mip));
        }
    }

    readonly record struct ComputeBufferValue(int Shader, int Kernel, int Id, int Buffer) : ICommand<ComputeBufferValue>
    {
        public static void Run(in ComputeBufferValue c, CommandList list, ReadOnlySpan<byte> _) =>
            list.Get<ComputeShader>(c.Shader).SetBuffer(c.Kernel, c.Id, list.GetOrNull<ComputeBuffer>(c.Buffer));
    }

    readonly record struct DirectDispatch(int Shader, int Kernel, int X, int Y, int Z) : ICommand<DirectDispatch>
    {
        public static void Run(in DirectDispatch c, CommandList list, ReadOnlySpan<byte> _) =>
            list.Get<ComputeShader>(c.Shader).Dispatch(c.Kernel, c.X, c.Y, c.Z);
    }

    readonly record struct IndirectDispatch(int Shader, int Kernel, int Arguments, int Offset) : ICommand<IndirectDispatch>
    {
        /// <summary>
        /// Offset is in bytes and is passed on unscaled, unlike firstRecord in SetBufferData.
        /// </summary>
        public static void Run(in IndirectDispatch c, CommandList list, ReadOnlySpan<byte> _) =>
            list.Get<ComputeShader>(c.Shader).Dispatch(c.Kernel, list.Get<ComputeBuffer>(c.Arguments), c.Offset);
    }

    readonly record struct BufferWrite(int Buffer, int Offset) : ICommand<BufferWrite>
    {
        public static void Run(in BufferWrite c, CommandList list, ReadOnlySpan<byte> data) =>
            list.Get<ComputeBuffer>(c.Buffer).Write(data, c.Offset);
    }
}
