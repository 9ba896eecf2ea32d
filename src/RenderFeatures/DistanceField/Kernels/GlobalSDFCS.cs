using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// The base class for the compute kernels of the distance field. The inputs are fields, which must be set before each dispatch.
/// Textures and buffers are bound to the kernel; numbers apply to all kernels of the shader.
/// </summary>
abstract class GlobalSDFCS(ComputeShader computeShader, string kernel)
{
    protected readonly ComputeShader m_ComputeShader = computeShader;
    protected readonly int kernelIndex = computeShader.FindKernel(kernel);
    readonly Dictionary<string, ComputeBuffer?> ComputeBuffers = [];

    public virtual void CtxDispatch(PassRenderContext ctx, int x, int y, int z) =>
        ctx.cmd.Dispatch(m_ComputeShader, kernelIndex, x, y, z);

    /// <summary>Runs the kernel with the three group counts at the start of a buffer.</summary>
    public virtual void CtxDispatchIndirect(PassRenderContext ctx, ComputeBuffer buffer) =>
        ctx.cmd.DispatchIndirect(m_ComputeShader, kernelIndex, buffer);

    /// <summary>Stores a buffer for <see cref="LoadBuffers"/>, for kernels that have no field for it.</summary>
    public void SetBuffer(string name, ComputeBuffer? buffer) => ComputeBuffers[name] = buffer;

    public void LoadBuffers(PassRenderContext ctx)
    {
        foreach (var (name, buffer) in ComputeBuffers)
            Bind(ctx, name, buffer);
    }

    protected void Bind(PassRenderContext ctx, string property, ComputeBuffer? buffer) =>
        ctx.cmd.SetComputeBuffer(m_ComputeShader, kernelIndex, Shader.PropertyToID(property), buffer);

    protected void Bind(PassRenderContext ctx, string property, RenderTargetId texture) =>
        ctx.cmd.SetComputeTexture(m_ComputeShader, kernelIndex, Shader.PropertyToID(property), texture);

    protected void Set(PassRenderContext ctx, string property, float value) =>
        ctx.cmd.SetComputeFloat(m_ComputeShader, Shader.PropertyToID(property), value);

    protected void Set(PassRenderContext ctx, string property, int value) =>
        ctx.cmd.SetComputeInt(m_ComputeShader, Shader.PropertyToID(property), value);

    protected void Set(PassRenderContext ctx, string property, Vector3 value) =>
        ctx.cmd.SetComputeVector(m_ComputeShader, Shader.PropertyToID(property), new(value.x, value.y, value.z, 0f));
}
