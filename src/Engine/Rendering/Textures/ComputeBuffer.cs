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
/// Records in device memory that shaders read and write: <see cref="count"/> of <see cref="stride"/> bytes, tightly
/// packed. Its content is undefined until it is set.
/// </summary>
public sealed class ComputeBuffer : NativeObject, IDisposable
{
    public ComputeBuffer(
        int count,
        int stride,
        ComputeBufferType type = ComputeBufferType.Default,
        ComputeBufferMode mode = ComputeBufferMode.Immutable
    ) => throw new NotImplementedException();

    public int count { get; }
    public int stride { get; }

    public void SetData<T>(T[] data)
        where T : unmanaged => SetData<T>(data.AsSpan());

    public void SetData<T>(List<T> data)
        where T : unmanaged => SetData<T>(System.Runtime.InteropServices.CollectionsMarshal.AsSpan(data));

    /// <summary>Writes records from the given one on; an empty span writes nothing.</summary>
    public void SetData<T>(ReadOnlySpan<T> data, int firstRecord = 0)
        where T : unmanaged => throw new NotImplementedException();

    /// <summary>Reads the buffer back; waits for the device.</summary>
    public void GetData<T>(T[] data)
        where T : unmanaged => throw new NotImplementedException();

    public void Release() => throw new NotImplementedException();

    public void Dispose() => Release();

    protected override void FreeNative() => throw new NotImplementedException();
}
