namespace Engine.Rendering;

// Compute work. Values set here stay with the compute shader; what a kernel wrote is visible to all later commands.
public sealed partial class CommandBuffer
{
    public void SetComputeFloat(ComputeShader shader, int id, float value) => throw new NotImplementedException();

    public void SetComputeInt(ComputeShader shader, int id, int value) => throw new NotImplementedException();

    public void SetComputeVector(ComputeShader shader, int id, Vector4 value) => throw new NotImplementedException();

    public void SetComputeVectorArray(ComputeShader shader, int id, ReadOnlySpan<Vector4> values) =>
        throw new NotImplementedException();

    public void SetComputeMatrix(ComputeShader shader, int id, in Matrix4x4 value) => throw new NotImplementedException();

    public void SetComputeTexture(ComputeShader shader, int kernel, int id, RenderTargetId texture, int mip = 0) =>
        throw new NotImplementedException();

    public void SetComputeBuffer(ComputeShader shader, int kernel, int id, ComputeBuffer? buffer) =>
        throw new NotImplementedException();

    public void Dispatch(ComputeShader shader, int kernel, int groupsX, int groupsY, int groupsZ) =>
        throw new NotImplementedException();

    /// <summary>Takes the three group counts from the buffer, at a byte offset.</summary>
    public void DispatchIndirect(ComputeShader shader, int kernel, ComputeBuffer arguments, int offset = 0) =>
        throw new NotImplementedException();

    /// <summary>Writes records when the command runs; the data is copied now.</summary>
    public void SetBufferData<T>(ComputeBuffer buffer, ReadOnlySpan<T> data, int firstRecord = 0)
        where T : unmanaged => throw new NotImplementedException();

    public void SetBufferData<T>(ComputeBuffer buffer, T[] data)
        where T : unmanaged => SetBufferData<T>(buffer, data.AsSpan());

    public void SetBufferData<T>(ComputeBuffer buffer, List<T> data)
        where T : unmanaged => SetBufferData<T>(buffer, System.Runtime.InteropServices.CollectionsMarshal.AsSpan(data));
}
