using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>A kernel of the light from probes, with its inputs as fields that are set before each dispatch.</summary>
abstract class SSRCCS(ComputeShader shader, string kernel)
{
    protected readonly ComputeShader shader = shader;
    protected readonly int id = shader.FindKernel(kernel);

    public virtual void CtxDispathch(PassRenderContext ctx, int x, int y, int z) => ctx.cmd.Dispatch(shader, id, x, y, z);

    protected void Bind(PassRenderContext ctx, string property, ComputeBuffer? buffer) =>
        ctx.cmd.SetComputeBuffer(shader, id, Shader.PropertyToID(property), buffer);

    protected void Bind(PassRenderContext ctx, string property, RenderTargetId texture) =>
        ctx.cmd.SetComputeTexture(shader, id, Shader.PropertyToID(property), texture);
}
