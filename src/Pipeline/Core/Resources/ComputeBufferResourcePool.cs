/*
 * Allocates a compute buffer only when the inherited Borrow finds no unused one with an equal
 * description.
 */
using Engine;

namespace NimbraRenderer;

sealed class ComputeBufferResourcePool : ResoucePool<ComputeBufferDesc, ComputeBuffer>
{
    protected override ComputeBuffer Create(in ComputeBufferDesc desc) =>
        new(desc.count, desc.stride, desc.bufferType, desc.bufferMode);
}
