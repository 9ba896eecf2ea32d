using System.Runtime.InteropServices;
using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

[Flags]
public enum ComputeBufferType
{
    Default = 0,
    Raw = 1,
    Append = 2,
    Counter = 4,
    Constant = 8,
    Structured = 16,
    IndirectArguments = 256,
}

public enum ComputeBufferMode
{
    Immutable = 0,
    Dynamic = 1,
}

/// <summary>
/// A GPU buffer that shaders read and write. It contains <see cref="count"/> records of <see cref="stride"/> bytes without
/// padding. The initial content is undefined. The type and mode have no effect.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed class ComputeBuffer : NativeObject, IDisposable
{
    uint handle;

    public ComputeBuffer(
        int count,
        int stride,
        ComputeBufferType type = ComputeBufferType.Default,
        ComputeBufferMode mode = ComputeBufferMode.Immutable
    )
    {
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(count);
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(stride);
        _ = (type, mode);
        this.count = count;
        this.stride = stride;
    }

    public int count { get; }
    public int stride { get; }

    /// <summary>
    /// Gets or sets the number of the last shader run that wrote to the buffer. See <see cref="ShaderWrites"/>.
    /// </summary>
    internal long LastShaderWrite { get; set; }

    // Shaders access 32-bit words, so round up.
    internal int Size => checked((count * stride + 3) & ~3);

    public void SetData<T>(T[] data)
        where T : unmanaged => SetData<T>(data.AsSpan());

    public void SetData<T>(List<T> data)
        where T : unmanaged => SetData<T>(CollectionsMarshal.AsSpan(data));

    /// <summary>Writes records, starting at the given index.</summary>
    public void SetData<T>(ReadOnlySpan<T> data, int firstRecord = 0)
        where T : unmanaged => Write(MemoryMarshal.AsBytes(data), firstRecord * stride);

    /// <summary>Reads records from the start of the buffer. Waits until the GPU has finished all previous commands.</summary>
    public void GetData<T>(T[] data)
        where T : unmanaged
    {
        var bytes = MemoryMarshal.AsBytes(data.AsSpan());
        CheckRange(bytes.Length, 0);
        Device.Gl.GetNamedBufferSubData(Use(), 0, (nuint)bytes.Length, bytes);
    }

    public void Release() => FreeNative();

    public void Dispose() => DestroyImmediate(this);

    /// <summary>Returns the OpenGL buffer after making previous shader writes visible.</summary>
    internal unsafe uint Use()
    {
        ShaderWrites.AddBarrierAfter(LastShaderWrite);
        if (handle != 0)
            return handle;
        if (!this.Exists())
            throw new InvalidOperationException($"{this} was used after it was destroyed.");
        handle = Device.Gl.CreateBuffer();
        Device.Gl.NamedBufferStorage(handle, (nuint)Size, null, BufferStorageMask.DynamicStorageBit);
        return handle;
    }

    internal void Write(ReadOnlySpan<byte> data, int offset)
    {
        CheckRange(data.Length, offset);
        if (data.Length > 0)
            Device.Gl.NamedBufferSubData(Use(), offset, (nuint)data.Length, data);
    }

    internal void CheckRange(int size, int offset)
    {
        if (offset < 0 || offset + size > count * stride)
            throw new ArgumentException(
                $"{this}: {size} bytes at offset {offset} exceed the size of {count} records with {stride} bytes."
            );
    }

    protected override void FreeNative()
    {
        if (handle != 0)
            Bindings.DeleteBuffer(handle);
        handle = 0;
    }
}
