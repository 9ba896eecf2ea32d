/*
 * Binds the object count, the indirect page arguments and the list allocator of the field update
 * to a kernel that runs once before each clip map, so that no counts carry over from the map
 * before.
 */
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Clears the intermediate buffers, so that the next clip map can use them.</summary>
sealed class ResetIndirectBufferCS(ComputeShader shader) : GlobalSDFCS(shader, "ResetIndirectBufferCS")
{
    public ComputeBuffer? RWSDFDataIndexNumBufferReset;
    public ComputeBuffer? RWGridIndirectArgBufferReset;
    public ComputeBuffer? RWCulGridAllocatorReset;

    public override void CtxDispatch(PassRenderContext ctx, int x, int y, int z)
    {
        Bind(ctx, "RWSDFDataIndexNumBufferReset", RWSDFDataIndexNumBufferReset);
        Bind(ctx, "RWGridIndirectArgBufferReset", RWGridIndirectArgBufferReset);
        Bind(ctx, "RWCulGridAllocatorReset", RWCulGridAllocatorReset);
        base.CtxDispatch(ctx, x, y, z);
    }
}
