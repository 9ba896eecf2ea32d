using Engine;

namespace NimbraRenderer;

sealed class ComputeBufferResource : RenderGraphResource<ComputeBufferDesc, ComputeBuffer>
{
    public override ResourceType Type => ResourceType.ComputeBuffer;

    /// <summary>Sets the description without the name, so that the pool can reuse buffers under other names.</summary>
    public new void SetDescription(in ComputeBufferDesc desc) => base.SetDescription(desc with { name = "" });

    internal override void ReturnToPool() => NBRPObjectPool<ComputeBufferResource>.Return(this);
}
