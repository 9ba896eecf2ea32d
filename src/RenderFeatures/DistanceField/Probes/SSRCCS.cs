using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// The base class for the compute kernels of the screen-space probes. The inputs are fields, which must be set before each
/// dispatch.
/// </summary>
/// <remarks>
/// The public methods of this class and of its subclasses have no callers. They belong to the published interface and stay.
/// </remarks>
abstract class SSRCCS(ComputeShader shader, string kernel)
{
    protected readonly ComputeShader shader = shader;
    protected readonly int kernelIndex = shader.FindKernel(kernel);

    public virtual void CtxDispathch(PassRenderContext ctx, int x, int y, int z) =>
        ctx.cmd.Dispatch(shader, kernelIndex, x, y, z);

    protected void Bind(PassRenderContext ctx, string property, ComputeBuffer? buffer) =>
        ctx.cmd.SetComputeBuffer(shader, kernelIndex, Shader.PropertyToID(property), buffer);

    protected void Bind(PassRenderContext ctx, string property, RenderTargetId texture) =>
        ctx.cmd.SetComputeTexture(shader, kernelIndex, Shader.PropertyToID(property), texture);
}
